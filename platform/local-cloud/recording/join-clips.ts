import { readWebm } from './webm-reader';
import { WebmWriter } from './webm-writer';

/** Time between the last block of a clip and the first of the next. */
const GAP_MS = 40;

/** Joins clips into one file. False when they contain no blocks. */
export async function joinClips(clips: string[], target: string): Promise<boolean> {
  let writer: WebmWriter | undefined;
  let end = 0;
  try {
    for (const clip of clips) {
      const start = end && end + GAP_MS;
      for await (const part of readWebm(clip)) {
        if (!Array.isArray(part)) {
          // All clips have the same codecs, so the first one's track headers are valid for all.
          writer ??= await WebmWriter.create(target, part);
          continue;
        }
        for (const block of part) {
          const time = start + block.time;
          end = Math.max(end, time);
          await writer?.write({ ...block, time });
        }
      }
    }
  } finally {
    await writer?.close();
  }
  return end > 0;
}
