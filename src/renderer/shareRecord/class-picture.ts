import { wait } from '@common/wait';
import type { RecordingSettings } from './recording-settings';

/** Unchanged frames are repeated at this interval, so that the recording stays seekable. */
const REPEAT_MS = 1000;
const FIRST_FRAME_LIMIT_MS = 4000;

function blackFrame({ width, height }: RecordingSettings): VideoFrame {
  const pixels = width * height;
  const data = new Uint8Array(pixels * 1.5).fill(128).fill(16, 0, pixels);
  return new VideoFrame(data, { format: 'I420', codedWidth: width, codedHeight: height, timestamp: 0 });
}

/**
 * Video track of the recording: captures of the class window, or the screen that the teacher shares. Frames are
 * passed on without a canvas, because drawing to one is slow in hidden pages.
 */
export class ClassPicture {
  readonly track = new MediaStreamTrackGenerator({ kind: 'video' });
  private readonly writer = this.track.writable.getWriter();
  private shared: ReadableStreamDefaultReader<VideoFrame> | undefined;
  private sharedTrack: MediaStreamTrack | undefined;
  /** The shared track has delivered a frame; until then the class window is recorded. */
  private isSharedSeen = false;
  /** Request a capture even if the class window has not changed. */
  private needsPicture = true;
  private last: VideoFrame | undefined;
  private lastTime = 0;
  private isOver = false;

  constructor(
    private readonly settings: RecordingSettings,
    private readonly take: (
      largest: RecordingSettings,
      evenUnchanged: boolean,
    ) => Uint8Array<ArrayBuffer> | undefined,
  ) {}

  /** Until the class window gives a picture, the voices are recorded over a black one. */
  async start(): Promise<void> {
    const giveUp = performance.now() + FIRST_FRAME_LIMIT_MS;
    while (!this.last && !this.isOver && performance.now() < giveUp) {
      await this.look();
      await wait(1000 / this.settings.fps);
    }
    if (this.isOver) return;
    if (!this.last) this.show(blackFrame(this.settings));
    void this.run();
  }

  /** Undefined switches back to the class window. */
  share(track: MediaStreamTrack | undefined): void {
    if (this.sharedTrack === track) return;
    this.sharedTrack = track;
    this.isSharedSeen = false;
    this.needsPicture = true;
    void this.shared?.cancel();
    this.shared = track && new MediaStreamTrackProcessor({ track }).readable.getReader();
    if (this.shared) void this.follow(this.shared);
  }

  stop(): void {
    this.isOver = true;
    this.share(undefined);
    this.last?.close();
    this.track.stop();
  }

  private async run(): Promise<void> {
    while (!this.isOver) {
      const start = performance.now();
      if (!this.isSharedSeen) await this.look();
      if (!this.isOver && start - this.lastTime > REPEAT_MS) this.write(this.last!);
      await wait(Math.max(0, start + 1000 / this.settings.fps - performance.now()));
    }
  }

  private async look(): Promise<void> {
    try {
      const data = this.take(this.settings, this.needsPicture);
      if (!data) return;
      const decoder = new ImageDecoder({ data, type: 'image/jpeg' });
      const { image } = await decoder.decode();
      decoder.close();
      this.needsPicture = false;
      if (this.isSharedSeen || this.isOver) image.close();
      else this.show(image);
    } catch (error) {
      console.warn('A picture was left out', error);
    }
  }

  private async follow(reader: ReadableStreamDefaultReader<VideoFrame>): Promise<void> {
    for (;;) {
      const { value, done } = await reader.read();
      if (done) break;
      if (this.shared === reader) this.isSharedSeen = true;
      const isEarly = performance.now() - this.lastTime < 900 / this.settings.fps;
      if (this.shared !== reader || isEarly) value.close();
      else this.show(value);
    }
    if (this.shared === reader) this.share(undefined);
  }

  private show(frame: VideoFrame): void {
    this.last?.close();
    this.last = frame;
    this.write(frame);
  }

  private write(frame: VideoFrame): void {
    this.lastTime = performance.now();
    const copy = new VideoFrame(frame, { timestamp: Math.round(this.lastTime * 1000) });
    this.writer.write(copy).catch(() => copy.close());
  }
}
