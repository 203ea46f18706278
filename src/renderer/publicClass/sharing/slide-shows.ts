const MAC_SLIDES = [/.-Keynote/, /.-Microsoft PowerPoint/, /^WPS Office-WPS Office/];
const SLIDES = [/ - PowerPoint$/, / - WPS Office$/];

/** Windows of programs whose presentation opens another window, which viewers would not see. */
export const isSlide = (windowName: string, isMac: boolean): boolean =>
  (isMac ? MAC_SLIDES : SLIDES).some((pattern) => pattern.test(windowName));
