/*
 * Runs the tasks that the page orders by message and keeps them under their ids until they end. A
 * drawn picture runs on a timer that writes frames to a stream. A changed one is a pipe from the
 * camera's frames through reading and painting back to a stream, with face shaping and the search
 * for the person only where the effects ask for them. Later messages reach a running task through
 * the map, and a broken pipe is reported to the page.
 */
import { drawCamera } from './drawn-camera';
import type { DrawOrder, PictureEffects, PictureFailure, PictureOrder } from './messages';
import { PicturePainter } from './painter';
import type { FaceShaper } from './face-shaper';
import { FrameReader } from './frame-reader';
import { FrameWriter } from './frame-writer';
import type { PersonMask } from './person-mask';

/**
 * Processes video frames in a worker: drawing in the page itself stops while its window is hidden, and a
 * lesson must go on when the window is minimised.
 */

interface Task {
  effects?: PictureEffects;
  painter?: PicturePainter;
  stop(): void;
}

const tasks = new Map<number, Task>();

function draw(id: number, writable: WritableStream<VideoFrame>, order: DrawOrder): void {
  const writer = writable.getWriter();
  const context = new OffscreenCanvas(order.width, order.height).getContext('2d', { alpha: false });
  if (!context) return;
  const stop = () => {
    clearInterval(timer);
    tasks.delete(id);
    writer.close().catch(() => {});
  };
  const timer = setInterval(() => {
    // A tick is skipped while the reader is behind, so that frames do not pile up in the stream.
    if ((writer.desiredSize ?? 0) <= 0) return;
    drawCamera(context, order, new Date());
    // Frame timestamps count microseconds, performance.now() milliseconds.
    const frame = new VideoFrame(context.canvas, { timestamp: performance.now() * 1000 });
    writer.write(frame).catch(stop);
  }, 1000 / order.framesPerSecond);
  tasks.set(id, { stop });
}

function change({ id, readable, writable, effects, files }: Extract<PictureOrder, { do: 'change' }>): void {
  const reader = new FrameReader();
  const painter = new PicturePainter();
  const writer = new FrameWriter();
  const task: Task = { effects, painter, stop: () => stopped.abort() };
  const stopped = new AbortController();
  let current = effects;
  let masks: Promise<PersonMask> | undefined;
  let shaper: Promise<FaceShaper> | undefined;
  tasks.set(id, task);

  const changed = new TransformStream<VideoFrame, VideoFrame>({
    async transform(frame, controller) {
      // Taken once per frame: effects that arrive during the awaits below count from the next
      // frame on, and a failure names those that were being drawn.
      current = task.effects ?? effects;
      const pixels = await reader.read(frame, current.mirrored);
      const { timestamp } = frame;
      // The camera has few frames to lend.
      frame.close();
      if (Object.keys(current.face).length > 0) {
        // The promise is kept, so the module loads with the first frame that needs it and later
        // frames share one shaper.
        shaper ??= import('./face-shaper').then(({ FaceShaper }) => new FaceShaper(files));
        await (await shaper).shape(pixels, current.face);
      }
      if (current.background !== 'none') {
        masks ??= import('./person-mask').then(({ PersonMask }) => new PersonMask(files));
      }
      const person = current.background === 'none' ? undefined : await (await masks)?.find(pixels);
      painter.paint(pixels, current, person);
      controller.enqueue(writer.write(pixels, timestamp));
    },
  });
  readable
    .pipeThrough(changed, { signal: stopped.signal })
    .pipeTo(writable)
    .catch((error) => {
      const failure = { failed: id, reason: String(error), effects: current } satisfies PictureFailure;
      // A stop aborts the pipe and so lands here too, but is no failure.
      if (!stopped.signal.aborted) self.postMessage(failure);
    })
    .finally(() => tasks.delete(id));
}

self.onmessage = ({ data }: MessageEvent<PictureOrder>) => {
  // Effects, backgrounds and stops for a task that has ended find nothing here and are dropped.
  const task = tasks.get(data.id);
  if (data.do === 'draw') draw(data.id, data.writable, data.order);
  else if (data.do === 'change') change(data);
  else if (data.do === 'stop') task?.stop();
  else if (data.do === 'effects' && task) task.effects = data.effects;
  else if (data.do === 'background' && task?.painter) task.painter.setBackground(data.picture);
};
