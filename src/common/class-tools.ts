/** Interaction tools, as the server and the other clients number them. */
export const ToolKindConstants = {
  RANK_LIST: 1,
  RESPONDER: 2,
  RANDOM_SELECT: 3,
  COURSEWARE: 4,
  ANSWER_MACHINE: 5,
  COUNTDOWN: 6,
  AUDIO: 7,
  VIDEO: 8,
  ATTENDANCE: 9,
} as const;
export type ToolKind = (typeof ToolKindConstants)[keyof typeof ToolKindConstants];

/** Whether the server's list of open tools has it, for whoever enters; the others have requests of their own. */
const IS_LISTED = {
  [ToolKindConstants.RANK_LIST]: true,
  [ToolKindConstants.RESPONDER]: true,
  [ToolKindConstants.RANDOM_SELECT]: true,
  [ToolKindConstants.COURSEWARE]: true,
  [ToolKindConstants.ANSWER_MACHINE]: false,
  [ToolKindConstants.COUNTDOWN]: false,
  [ToolKindConstants.AUDIO]: true,
  [ToolKindConstants.VIDEO]: true,
  [ToolKindConstants.ATTENDANCE]: false,
} as const satisfies Record<ToolKind, boolean>;
export type ListedTool = {
  [Kind in ToolKind]: (typeof IS_LISTED)[Kind] extends true ? Kind : never;
}[ToolKind];
export const isListedTool = (kind: number): kind is ListedTool =>
  Boolean((IS_LISTED as Record<number, boolean>)[kind]);

/** `state` of an open tool at the server. */
export const ToolStates = { CLOSED: 0, OPEN: 1, IN_USE: 2, ENDED: 3 } as const;
export type ToolState = (typeof ToolStates)[keyof typeof ToolStates];

/** `state` of the class timer at the server, and of the request that changes it. */
export const TimerStates = { STOPPED: 0, RUNNING: 1, PAUSED: 2 } as const;
export type TimerState = (typeof TimerStates)[keyof typeof TimerStates];
export const TimerActions = { START: 0, PAUSE: 1, RESUME: 2, RESET: 3, STOP: 4 } as const;
export type TimerAction = (typeof TimerActions)[keyof typeof TimerActions];

export const RESPONDER_SECONDS = 10;
export const RANDOM_SELECT_SECONDS = 3;

export const CarouselModes = { SEQUENCE: 1, RANDOM: 2 } as const;
