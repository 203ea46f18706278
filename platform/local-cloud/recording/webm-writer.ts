/*
 * Writes blocks into a seekable WebM file in one pass. Blocks gather in memory as one cluster,
 * which goes to disk when the next one starts or on closing. Room for the file head is left free
 * at first, because duration, total size and the place of the cues are known only at the end;
 * `close` appends the cues and then fills in the head. Calls must be awaited one after the other,
 * since they share the write position.
 */
import { open, type FileHandle } from 'node:fs/promises';
import { WEBM, type Block, type TrackKind, type Tracks } from './webm-reader';

/** Block times are 16-bit offsets in ms from the cluster's time. */
const LONGEST_CLUSTER_MS = 10_000;

/**
 * Keeps the last `length` bytes, big-endian. `BigInt` throws on fractions, so a cluster's time
 * must be in whole milliseconds.
 */
function bytesOf(value: number, length: number): Buffer {
  const bytes = Buffer.alloc(8);
  bytes.writeBigUInt64BE(BigInt(value));
  return bytes.subarray(8 - length);
}

/**
 * Ids carry their own length mark, so they are written without leading zeros: 0xae as 1 byte,
 * 0x4286 as 2.
 */
function idBytes(id: number): Buffer {
  return bytesOf(id, Math.ceil((32 - Math.clz32(id)) / 8));
}

/** Sizes always use eight bytes, so that the file header can be rewritten in place. */
function element(id: number, ...content: Buffer[]): Buffer {
  const size = content.reduce((sum, { length }) => sum + length, 0);
  return Buffer.concat([idBytes(id), sizeBytes(size), ...content]);
}

/**
 * The leading 1 marks a size of eight bytes, seven of which hold the value.
 */
const sizeBytes = (size: number) => Buffer.concat([Buffer.from([1]), bytesOf(size, 7)]);
const numberElement = (id: number, value: number) => element(id, bytesOf(value, 8));
const textElement = (id: number, text: string) => element(id, Buffer.from(text));

function floatElement(id: number, value: number): Buffer {
  const bytes = Buffer.alloc(8);
  bytes.writeDoubleBE(value);
  return element(id, bytes);
}

const FILE_HEADER = element(
  WEBM.header,
  numberElement(0x4286, 1),
  numberElement(0x42f7, 1),
  numberElement(0x42f2, 4),
  numberElement(0x42f3, 8),
  textElement(0x4282, 'webm'),
  numberElement(0x4287, 4),
  numberElement(0x4285, 2),
);
/** Id and size of the segment. */
const SEGMENT_HEAD = 12;

interface Cluster {
  time: number;
  /** Starts with a key frame, so players can seek to it. */
  isEntry: boolean;
  blocks: Buffer[];
}

/** Writes a WebM file with duration and seek index, which MediaRecorder output lacks. */
export class WebmWriter {
  private readonly entries: { time: number; position: number }[] = [];
  private readonly numbers: Record<TrackKind, number>;
  private position: number;
  private cluster: Cluster | undefined;
  private lastTime = 0;

  private constructor(
    private readonly file: FileHandle,
    private readonly tracks: Tracks,
  ) {
    const numberOf = (kind: TrackKind) => tracks.list.find((track) => track.kind === kind)?.number ?? 0;
    this.numbers = { video: numberOf('video'), audio: numberOf('audio') };
    // Zeros will do here, because the head has the same length whatever numbers are in it.
    this.position = this.head(0, 0).length;
  }

  static async create(path: string, tracks: Tracks): Promise<WebmWriter> {
    return new WebmWriter(await open(path, 'w'), tracks);
  }

  /** Blocks must come in order of time. */
  async write({ kind, time, isKey, data }: Block): Promise<void> {
    const number = this.numbers[kind];
    if (!number) return;
    const isEntry = kind === 'video' && isKey;
    const { cluster } = this;
    // With a cluster at 0, a picture at 12,000 that is no key frame still opens a new cluster, as
    // 12,000 is over the limit, but this one gets no place in the seek index.
    if (!cluster || isEntry || time - cluster.time > LONGEST_CLUSTER_MS) {
      await this.flush();
      this.cluster = { time, isEntry, blocks: [] };
    }
    const start = this.cluster!.time;
    const head = Buffer.from([0x80 | number, 0, 0, isKey ? 0x80 : 0]);
    // A block may be earlier than its cluster: 90 in a cluster at 100 gives -10. The lower bounds
    // keep the resulting time from falling below 0 and the offset within 16 bits.
    head.writeInt16BE(Math.max(time - start, -start, -32_768), 1);
    this.cluster!.blocks.push(element(WEBM.simpleBlock, head, data));
    this.lastTime = Math.max(this.lastTime, time);
  }

  async close(): Promise<void> {
    try {
      await this.flush();
      // The cues begin where the last cluster ended, so this must be read after `flush` and before
      // `append`.
      const cues = this.position;
      const points = this.entries.map(({ time, position }) =>
        element(
          0xbb,
          numberElement(0xb3, time),
          element(0xb7, numberElement(0xf7, this.numbers.video), numberElement(0xf1, position - this.start)),
        ),
      );
      await this.append(element(WEBM.cues, ...points));
      const head = this.head(cues - this.start, this.position - this.start);
      await this.file.write(head, 0, head.length, 0);
    } finally {
      await this.file.close();
    }
  }

  /** Positions in the seek index are relative to this offset. */
  private get start(): number {
    return FILE_HEADER.length + SEGMENT_HEAD;
  }

  /**
   * `size` counts all bytes after the segment's size field, the rest of this head included.
   */
  private head(cues: number, size: number): Buffer {
    const seek = element(0x4dbb, element(0x53ab, idBytes(WEBM.cues)), numberElement(0x53ac, cues));
    return Buffer.concat([
      FILE_HEADER,
      idBytes(WEBM.segment),
      sizeBytes(size),
      element(WEBM.seekHead, seek),
      element(
        WEBM.info,
        numberElement(0x2ad7b1, 1_000_000),
        floatElement(0x4489, this.lastTime),
        textElement(0x4d80, 'platform'),
        textElement(0x5741, 'platform'),
      ),
      element(WEBM.tracks, this.tracks.data),
    ]);
  }

  private async append(bytes: Buffer): Promise<void> {
    await this.file.write(bytes, 0, bytes.length, this.position);
    this.position += bytes.length;
  }

  private async flush(): Promise<void> {
    if (!this.cluster) return;
    const { time, isEntry, blocks } = this.cluster;
    this.cluster = undefined;
    // Noted before `append`, which moves `position` past the cluster.
    if (isEntry) this.entries.push({ time, position: this.position });
    await this.append(element(WEBM.cluster, numberElement(WEBM.clusterTime, time), ...blocks));
  }
}
