import { readWebm } from './webm-reader';
import { WebmWriter } from './webm-writer';

/** Between the last picture of one tape and the first of the next. */
const GAP_MS = 40;

/** Makes one film of what was recorded with breaks. False when there is no picture and no sound in it. */
export async function joinTapes(tapes: string[], target: string): Promise<boolean> {
  let writer: WebmWriter | undefined;
  let end = 0;
  try {
    for (const tape of tapes) {
      const start = end && end + GAP_MS;
      for await (const part of readWebm(tape)) {
        if (!Array.isArray(part)) {
          // The first one's tracks hold for all: the recorder never changes its way of recording.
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
