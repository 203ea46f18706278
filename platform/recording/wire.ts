/**
 * A class is recorded on tapes, a new one after each break. A tape comes in pieces: PUT
 * `RECORDING_PATH<channel id>/<time of its start>?at=<bytes that came before>`, answered by {`size`}.
 */
export const RECORDING_PATH = '/local/recording/';
/** Who records, with the signature that they also enter rooms with. */
export const RECORDER_HEADERS = { userId: 'x-recorder', signature: 'x-recorder-signature' } as const;
