const MAC_SLIDES = [/.-Keynote/, /.-Microsoft PowerPoint/, /^WPS Office-WPS Office/];
const SLIDES = [/ - PowerPoint$/, / - WPS Office$/];

const MEETINGS = /^(?!Window).+-(TencentMeeting|腾讯会议)/;

/** Windows of a meeting, whose sound macOS lets nobody else have. */
export const isMeeting = (windowName: string, isMac: boolean): boolean => isMac && MEETINGS.test(windowName);

/** Windows of programs whose presentation opens another window, which viewers would not see. */
export const isSlide = (windowName: string, isMac: boolean): boolean =>
  (isMac ? MAC_SLIDES : SLIDES).some((pattern) => pattern.test(windowName));
