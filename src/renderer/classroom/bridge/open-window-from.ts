/** The opener of the window-select window. */
export const OpenWindowFrom = {
  leftBar: 'LeftBar',
  statusBar: 'StatusBar',
  multiShare: 'MultiShare',
} as const;
export type OpenWindowFrom = (typeof OpenWindowFrom)[keyof typeof OpenWindowFrom];
