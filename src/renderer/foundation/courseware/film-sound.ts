/** Dolby's, which browsers leave out: such a film plays without a sound. */
const UNPLAYABLE = ['ac-3', 'ec-3'];
const NAME_BYTES = 4;
/** Behind the version of its box. */
const HANDLER_AT = 8;
/** Of a track's first description, behind the version and the number of descriptions. */
const CODEC_AT = 12;
/** The last of the bytes behind a track's version; browsers pass over one that is switched off. */
const FLAGS_AT = 3;
const IS_ENABLED = 1;

const nameAt = (content: Blob, at: number) => content.slice(at, at + NAME_BYTES).text();

/**
 * An mp4 is made of boxes, which begin with their length and name, and hold others. Recordings have thousands behind
 * the first ones: only those are read that somebody takes.
 */
async function* boxesIn(parent: Blob, name: string): AsyncGenerator<Blob> {
  for (let at = 0; at < parent.size;) {
    const head = new DataView(await parent.slice(at, at + 16).arrayBuffer());
    if (head.byteLength < 8) break;
    const length = head.getUint32(0);
    // Long ones have their length behind the name, and the last one may have none.
    const isLong = length === 1 && head.byteLength === 16;
    const size = isLong ? Number(head.getBigUint64(8)) : length || parent.size - at;
    if (size < 8) break;
    if ((await nameAt(parent, at + 4)) === name) yield parent.slice(at + (isLong ? 16 : 8), at + size);
    at += size;
  }
}

async function boxDown(parent: Blob, ...path: string[]): Promise<Blob> {
  let box = parent;
  for (const name of path) box = (await boxesIn(box, name).next()).value ?? new Blob();
  return box;
}

/** Nothing for other tracks, and for one that is switched off. */
async function soundCodecOf(track: Blob): Promise<string[]> {
  const head = await boxDown(track, 'tkhd');
  const [flags = 0] = new Uint8Array(await head.slice(FLAGS_AT, FLAGS_AT + 1).arrayBuffer());
  const handler = await boxDown(track, 'mdia', 'hdlr');
  if (!(flags & IS_ENABLED) || (await nameAt(handler, HANDLER_AT)) !== 'soun') return [];
  return [await nameAt(await boxDown(track, 'mdia', 'minf', 'stbl', 'stsd'), CODEC_AT)];
}

/** Whether an mp4 has sound, but none that browsers play. */
export async function isFilmMute(film: Blob): Promise<boolean> {
  const codecs: string[] = [];
  const tracks = boxesIn(await boxDown(film, 'moov'), 'trak');
  for await (const track of tracks) codecs.push(...(await soundCodecOf(track)));
  return codecs.length > 0 && codecs.every((codec) => UNPLAYABLE.includes(codec));
}
