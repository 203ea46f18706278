/**
 * Each start of the recorder creates a clip. Clips are uploaded in pieces: PUT
 * `RECORDING_PATH<channel id>/<start time in ms>?at=<offset in bytes>`, answered by {`size`}.
 */
export const RECORDING_PATH = '/local/recording/';
/** User id and login signature of the recorder. */
export const RECORDER_HEADERS = { userId: 'x-recorder', signature: 'x-recorder-signature' } as const;
/** HTTP status of a PUT while the server's disk is full. */
export const NO_ROOM = 507;
