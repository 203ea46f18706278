/** This teacher's part of the picture that viewers get. */
export const MixModes = {
  empty: 0,
  camera: 1,
  screen: 2,
  board: 3,
  course: 4,
  camera_screen: 5,
  camera_board: 6,
  camera_course: 7,
} as const;
export type MixMode = keyof typeof MixModes;

/** The view in the middle of this teacher's room; viewers may see another one. */
export type UiMode = 'camera' | 'course' | 'board' | 'screen';

export const BoardStates = { notReady: 0, retry: 1, success: 2, fail: 4 } as const;
export type BoardState = keyof typeof BoardStates;
