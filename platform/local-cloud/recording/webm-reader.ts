/*
 * Reads a WebM file as a stream and turns it into tracks and blocks with absolute times, without
 * loading the whole file. Each piece from disk is joined to the unread rest of the one before;
 * finished elements are taken off the front, and an unfinished one waits for more bytes. The
 * tracks must come before the blocks that name them, and a cluster's time before its blocks, since
 * both are looked up when a block is read.
 */
import { createReadStream } from 'node:fs';

/** Ids of the WebM elements that are read or written here. */
export const WEBM = {
  header: 0x1a45dfa3,
  segment: 0x18538067,
  seekHead: 0x114d9b74,
  info: 0x1549a966,
  tracks: 0x1654ae6b,
  track: 0xae,
  trackNumber: 0xd7,
  trackType: 0x83,
  codec: 0x86,
  cluster: 0x1f43b675,
  clusterTime: 0xe7,
  simpleBlock: 0xa3,
  blockGroup: 0xa0,
  block: 0xa1,
  cues: 0x1c53bb6b,
} as const;

/** Children of these elements are parsed in the same loop, because MediaRecorder writes them with unknown size. */
const CONTAINERS = new Set<number>([WEBM.segment, WEBM.cluster, WEBM.blockGroup]);
const VIDEO = 1;
const READ_BYTES = 1024 * 1024;
/** Larger elements are treated as corrupt data. */
const LARGEST_ELEMENT = 64 * 1024 * 1024;

interface Element {
  id: number;
  start: number;
  end: number;
}

export type TrackKind = 'video' | 'audio';

export interface Block {
  kind: TrackKind;
  /** Milliseconds since the recording began. */
  time: number;
  /** Decodable without earlier frames. */
  isKey: boolean;
  data: Buffer;
}

interface Track {
  kind: TrackKind;
  number: number;
  codec: string;
}

export interface Tracks {
  list: Track[];
  /** The element's own bytes. */
  data: Buffer;
}

/** Variable-length integer; undefined when it is incomplete. */
function readNumber(bytes: Buffer, at: number, keepsMark: boolean): [value: number, end: number] | undefined {
  const first = bytes[at];
  if (first === undefined) return undefined;
  // The zero bits before the first set one give the length: 0x81 has none and takes 1 byte, 0x1a
  // has three and takes 4. A zero byte gives 9 and is refused.
  const length = Math.clz32(first) - 23;
  if (length > 8 || at + length > bytes.length) return undefined;
  let value = keepsMark ? first : first & (0xff >> length);
  for (let next = at + 1; next < at + length; next += 1) value = value * 256 + bytes[next]!;
  // All bits set: unknown size.
  return [!keepsMark && value >= 2 ** (7 * length) - 1 ? Infinity : value, at + length];
}

/**
 * The end may lie beyond `bytes`, or be Infinity for an unknown size; callers check it.
 */
function readElement(bytes: Buffer, at: number): Element | undefined {
  const id = readNumber(bytes, at, true);
  const size = id && readNumber(bytes, id[1], false);
  return size && { id: id[0], start: size[1], end: size[1] + size[0] };
}

function* childrenOf(bytes: Buffer): Generator<Element> {
  for (let at = 0; at < bytes.length;) {
    const element = readElement(bytes, at);
    if (!element || element.end > bytes.length) return;
    yield element;
    at = element.end;
  }
}

const numberIn = (bytes: Buffer) => bytes.reduce((value, byte) => value * 256 + byte, 0);

function readTracks(data: Buffer): Tracks {
  const list: Track[] = [];
  for (const track of childrenOf(data)) {
    if (track.id !== WEBM.track) continue;
    const fields = data.subarray(track.start, track.end);
    // A missing field becomes an empty buffer, which reads as number 0 or an empty codec.
    const field = (id: number) => {
      const found = [...childrenOf(fields)].find((element) => element.id === id);
      return found ? fields.subarray(found.start, found.end) : Buffer.alloc(0);
    };
    list.push({
      kind: numberIn(field(WEBM.trackType)) === VIDEO ? 'video' : 'audio',
      number: numberIn(field(WEBM.trackNumber)),
      codec: field(WEBM.codec).toString(),
    });
  }
  return { list, data };
}

/** Yields the track headers, then the blocks. An incomplete block at the end is dropped. */
export async function* readWebm(path: string): AsyncGenerator<Tracks | Block[]> {
  let tracks: Track[] = [];
  let clusterTime = 0;
  let bytes: Buffer = Buffer.alloc(0);

  // After the track number come two bytes of signed time offset and one of flags: 81 00 32 80 is
  // track 1, 50 ms after the cluster's time, a key frame. Blocks of unknown tracks are dropped.
  function readBlock(block: Buffer, isSimple: boolean): Block | undefined {
    const number = readNumber(block, 0, false);
    if (!number || block.length < number[1] + 3) return undefined;
    const [track, at] = number;
    const kind = tracks.find((known) => known.number === track)?.kind;
    // MediaRecorder writes only audio blocks in groups.
    const isKey = isSimple ? (block[at + 2]! & 0x80) !== 0 : true;
    return kind && { kind, time: clusterTime + block.readInt16BE(at), isKey, data: block.subarray(at + 3) };
  }

  for await (const piece of createReadStream(path, { highWaterMark: READ_BYTES })) {
    bytes = Buffer.concat([bytes, piece as Buffer]);
    const blocks: Block[] = [];
    let at = 0;
    for (let element = readElement(bytes, at); element; element = readElement(bytes, at)) {
      const { id, start, end } = element;
      if (CONTAINERS.has(id)) {
        // Steps over the header alone, so the children are read next and the container's own end
        // is never needed.
        at = start;
        continue;
      }
      if (end - start > LARGEST_ELEMENT) return;
      // `at` stays on this element's header, which is parsed again with the next piece.
      if (end > bytes.length) break;
      const content = bytes.subarray(start, end);
      if (id === WEBM.tracks) {
        const read = readTracks(content);
        tracks = read.list;
        yield read;
      }
      if (id === WEBM.clusterTime) clusterTime = numberIn(content);
      if (id === WEBM.simpleBlock || id === WEBM.block) {
        const block = readBlock(content, id === WEBM.simpleBlock);
        if (block) blocks.push(block);
      }
      at = end;
    }
    if (blocks.length) yield blocks;
    // Yielded blocks are views into the old buffer; they stay valid because the next `concat`
    // copies into a new one.
    bytes = bytes.subarray(at);
  }
}
