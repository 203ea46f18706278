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

/** `state` of an open tool at the server. */
export const ToolStates = { CLOSED: 0, OPEN: 1, IN_USE: 2, ENDED: 3 } as const;
export type ToolState = (typeof ToolStates)[keyof typeof ToolStates];

export const RESPONDER_SECONDS = 10;
export const RANDOM_SELECT_SECONDS = 3;

export const CarouselModes = { SEQUENCE: 1, RANDOM: 2 } as const;
