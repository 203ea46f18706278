/** Codes of `onError` (negative) and `onWarning` (positive). */
export const ENGINE_ERRORS = {
  enterRoom: -3301,
  noCamera: 1111,
  cameraRefusedBySystem: 1112,
  cameraNotAuthorised: -1314,
  cameraInUse: -1316,
  cameraCannotOpen: -1301,
  microphoneNotAuthorised: -1317,
  microphoneInUse: -1319,
  microphoneCannotOpen: -1302,
  speakerCannotOpen: -1321,
  screenCannotStart: -1308,
  audioStart: -10059,
} as const;

export interface EngineProblem {
  code: number;
  message: string;
}

/**
 * JavaScript can throw or reject with any value, so one that is no Error is turned into text
 * instead of being lost.
 */
export const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** By the user or the system. */
export const isForbidden = (error: unknown) => error instanceof Error && error.name === 'NotAllowedError';

/** Maps the browser's error when a camera or microphone cannot be opened. */
export function captureProblem(device: 'camera' | 'microphone', error: unknown): EngineProblem {
  const name = error instanceof Error ? error.name : '';
  const message = messageOf(error);
  const isCamera = device === 'camera';
  const { cameraNotAuthorised, cameraInUse, cameraCannotOpen } = ENGINE_ERRORS;
  const { microphoneNotAuthorised, microphoneInUse, microphoneCannotOpen } = ENGINE_ERRORS;
  // Checked first because only a camera has a code for a missing device. A microphone with the
  // same error name falls through to the last line and gets -1302.
  if (isCamera && name === 'NotFoundError') return { code: ENGINE_ERRORS.noCamera, message };
  if (name === 'NotAllowedError') {
    // A refusal by the user and one by the system share an error name, so only the message tells
    // them apart: for a camera, "Permission denied by system" gives 1112 and "Permission denied"
    // gives -1314.
    const bySystem = isCamera && /system/i.test(message);
    if (bySystem) return { code: ENGINE_ERRORS.cameraRefusedBySystem, message };
    return { code: isCamera ? cameraNotAuthorised : microphoneNotAuthorised, message };
  }
  if (name === 'NotReadableError') return { code: isCamera ? cameraInUse : microphoneInUse, message };
  // Whatever has no code of its own ends here, also thrown values that are no Error, whose name is
  // empty above.
  return { code: isCamera ? cameraCannotOpen : microphoneCannotOpen, message };
}
