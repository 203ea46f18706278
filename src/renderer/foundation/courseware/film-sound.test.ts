/*
 * Builds tiny films out of nested boxes and checks that one counts as mute only when it has sound
 * but no enabled track that browsers play.
 */
import { expect, test } from 'vitest';
import { isFilmMute } from './film-sound';

function box(name: string, ...content: BlobPart[]): Blob {
  const inside = new Blob(content);
  // The size includes 8 bytes of header, and each array element keeps its low byte: two tracks of
  // 128 bytes make a moov of 264, written as 1 and 8.
  return new Blob([new Uint8Array([0, 0, (8 + inside.size) >> 8, 8 + inside.size]), name, inside]);
}
const zeros = (count: number) => new Uint8Array(count);

/**
 * The lowest bit of the flags enables a track: 3 has it, 2 doesn't.
 */
function track(codec: string, isEnabled = true): Blob {
  const handler = codec === 'avc1' ? 'vide' : 'soun';
  const description = box('stsd', zeros(8), box(codec, zeros(20)));
  return box(
    'trak',
    box('tkhd', new Uint8Array([0, 0, 0, isEnabled ? 3 : 2]), zeros(20)),
    box('mdia', box('hdlr', zeros(8), handler), box('minf', box('stbl', description))),
  );
}

test.each([
  ['with Dolby sound', [track('avc1'), track('ac-3')], true],
  ['with newer Dolby sound', [track('avc1'), track('ec-3')], true],
  ['with AAC', [track('avc1'), track('mp4a')], false],
  ['with both', [track('avc1'), track('ac-3'), track('mp4a')], false],
  ['with both, of which browsers pass over AAC', [track('ac-3'), track('mp4a', false)], true],
  ['without sound', [track('avc1')], false],
])('whether browsers play the sound of a film %s is known', async (_what, tracks, isMute) => {
  const film = new Blob([box('ftyp', 'isom'), box('mdat', zeros(99)), box('moov', ...tracks)]);
  expect(await isFilmMute(film)).toBe(isMute);
});
