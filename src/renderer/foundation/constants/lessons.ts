export const ClassTypes = { COURSE: 1, LESSON: 2 } as const;

export const LessonStates = {
  BEFORE_CLASS: 0,
  IN_CLASS: 1,
  AFTER_CLASS: 2,
  /** The last half hour before the class. */
  INTERACTIVE_STAGE: 3,
} as const;
export type LessonState = (typeof LessonStates)[keyof typeof LessonStates];

/** `platform_user` → places on the podium. */
export const PODIUM_PLACES = { 0: 1, 1: 6, 2: 8, 3: 12, 4: 16 } as const;
