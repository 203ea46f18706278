/** States of a file in a list; upload records use the same codes. */
export const FileStates = {
  READY: 0,
  TRANSCODING: 4,
  UPLOADING: 7,
  UPLOAD_FAILED: 8,
  TRANSCODING_FAILED: 9,
} as const;
export type FileState = (typeof FileStates)[keyof typeof FileStates];
