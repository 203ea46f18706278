/** Asks the other side for stereo when it sends music, else for no packets during silence. */
export function withOpusParameters(sdp: string, music: boolean): string {
  const payloadType = /^a=rtpmap:(\d+) opus\/48000/im.exec(sdp)?.[1];
  if (!payloadType) return sdp;
  const parameters = music ? 'stereo=1' : 'usedtx=1';
  return sdp.replace(new RegExp(`^(a=fmtp:${payloadType} .*)$`, 'm'), `$1;${parameters}`);
}
