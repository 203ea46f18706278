/** Answers both ways: `SwitchStatus.pending` is 2, `SwitchStatus[2]` is "pending". */
export enum SwitchStatus {
  fulfilled = 1,
  pending,
  rejected,
  disagree,
  quit,
}

export const ScreenShareEnums = {
  sourceKinds: { window: 'window', screen: 'screen' },
  shareTypes: { single: 'single', multi: 'multi' },
  actions: {
    launch: 'launch',
    switch: 'switch',
    response: 'response',
    quit: 'quit',
    timeout: 'timeout',
    followSwitch: 'follow-switch',
    remove: 'remove',
    paused: 'paused',
  },
  operateBar: { minimize: 'minimize', regular: 'regular', maximize: 'maximize' },
  captureEvents: {
    paused: 'screen-capture-paused',
    resumed: 'screen-capture-resumed',
    stopped: 'screen-capture-stopped',
  },
  windowDisabled: 'window-disabled',
} as const;

/** Where macOS lets its user allow programs to see the screen. */
export const SCREEN_SETTINGS =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture';
