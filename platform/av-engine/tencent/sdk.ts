import TRTC from 'trtc-sdk-v5';

/** One connection to the cloud's rooms. */
export type RtcClient = TRTC;

/** No messages at all: the SDK writes the user's signature into them. */
const LOG_LEVEL_NONE = 5;
TRTC.setLogLevel(LOG_LEVEL_NONE, false);

export const createClient = (): RtcClient => TRTC.create();
