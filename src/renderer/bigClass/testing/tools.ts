export const TOOLS = [
  'timer',
  'question',
  'rank list',
  'random select',
  'sign-in',
  'responder',
  'share',
] as const;
export type ToolName = (typeof TOOLS)[number];
/** For each running tool a value that differs from the next run's; false without one. */
export type ToolPictures = Record<ToolName, unknown>;
