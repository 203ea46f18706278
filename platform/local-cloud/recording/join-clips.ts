import { readWebm, type TrackKind } from './webm-reader';
import { WebmWriter } from './webm-writer';

/** Time between the last block of a clip and the first of the next. */
const GAP_MS = 40;

/**
 * Joins clips into one file. False when they contain no blocks. Another computer may have recorded the rest of a class
 * with another codec: a player that got its blocks would stop there, so they are left out, and the rest is heard.
 */
export async function joinClips(clips: string[], target: string): Promise<boolean> {
  let writer: WebmWriter | undefined;
  const codecs: Partial<Record<TrackKind, string>> = {};
  let end = 0;
  try {
    for (const clip of clips) {
      const start = end && end + GAP_MS;
      const known = new Set<TrackKind>();
      for await (const part of readWebm(clip)) {
        if (!Array.isArray(part)) {
          writer ??= await WebmWriter.create(target, part);
          for (const { kind, codec } of part.list) {
            codecs[kind] ??= codec;
            if (codecs[kind] === codec) known.add(kind);
          }
          continue;
        }
        for (const block of part) {
          const time = start + block.time;
          end = Math.max(end, time);
          if (known.has(block.kind)) await writer?.write({ ...block, time });
        }
      }
    }
  } finally {
    await writer?.close();
  }
  return end > 0;
}
