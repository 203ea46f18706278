/** Chromium's message when no file came, as without a network; the code is the same as for one that it can't read. */
const NO_FILE = 'MEDIA_ELEMENT_ERROR';

/** A film whose pictures browsers can't decode, like HEVC, which many phones record: at best its sound plays. */
export function isUndecodable({ error, readyState, videoWidth }: HTMLVideoElement): boolean {
  if (error)
    return error.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED && !error.message.startsWith(NO_FILE);
  return readyState >= HTMLMediaElement.HAVE_METADATA && videoWidth === 0;
}
