/** Answers both ways: `TerminalNames.mac` is 2, `TerminalNames[2]` is "mac". */
export enum TerminalNames {
  windows = 1,
  mac,
  android,
  iphone,
}
