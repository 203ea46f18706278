/**
 * What this side wants to receive stands in its own description: stereo only for music, and for speech
 * silence that costs no packets.
 */
export function withOpusWishes(sdp: string, music: boolean): string {
  const payloadType = /^a=rtpmap:(\d+) opus\/48000/im.exec(sdp)?.[1];
  if (!payloadType) return sdp;
  const wishes = music ? 'stereo=1' : 'usedtx=1';
  return sdp.replace(new RegExp(`^(a=fmtp:${payloadType} .*)$`, 'm'), `$1;${wishes}`);
}
