/**
 * Builds a mono WAV file in memory, a 44-byte header and then one byte per sample.
 */
const RATE = 8000;

/** Address of a sound file with a loud tone. */
export function toneUrl(seconds: number): string {
  const length = RATE * seconds;
  const file = Buffer.alloc(44 + length);
  file.write('RIFF....WAVEfmt ');
  [16, 0x10001, RATE, RATE, 0x80001].forEach((value, at) => file.writeUInt32LE(value, 16 + 4 * at));
  file.write('data', 36);
  file.writeUInt32LE(length, 40);
  // Silence is 128 in 8-bit sound, so the samples swing between 38 and 218.
  for (let at = 44; at < file.length; at++) file[at] = 128 + 90 * Math.sin(at / 3);
  return `data:audio/wav;base64,${file.toString('base64')}`;
}
