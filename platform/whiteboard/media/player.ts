import type { MediaCommand } from '../wire';
import type { MediaState } from '../model/outline';
import type { FailureReports } from './failures';

export const MediaStatus = {
  error: 1,
  loading: 2,
  loaded: 3,
  played: 4,
  timeUpdate: 5,
  paused: 6,
  seeked: 7,
  ended: 8,
  waiting: 9,
  playing: 10,
} as const;

/** Followers may be this far off before they jump. */
const TOLERANCE_SECONDS = 0.8;
/** Callers cover the board until a file has loaded or failed. */
const ANSWER_MS = 30_000;

export interface PlayerOptions {
  reports: FailureReports;
  /** What everybody plays or has paused last. */
  media(): MediaState | undefined;
  onStatus(status: number): void;
  /** The user of this window played, paused or jumped; what others did is only followed. */
  onOwn(command: MediaCommand, time: number): void;
}

/** A media element that follows the others and tells what its own user does. */
export class SyncedPlayer {
  /** What everybody's player does. */
  private state: MediaCommand = 'pause';
  private isJumping = false;
  private isWaiting = false;
  private isReported = true;
  private timer?: ReturnType<typeof setTimeout>;
  private readonly listeners = new AbortController();

  constructor(
    readonly element: HTMLMediaElement,
    private readonly options: PlayerOptions,
  ) {
    const on = (name: string, status: number | undefined, action = () => {}) => {
      const listener = () => {
        if (status) this.report(status);
        action();
      };
      element.addEventListener(name, listener, { signal: this.listeners.signal });
    };
    on('error', MediaStatus.error, () => this.fail());
    on('loadedmetadata', MediaStatus.loaded, () => this.begin());
    on('waiting', undefined, () => this.wait());
    on('timeupdate', MediaStatus.timeUpdate);
    on('playing', MediaStatus.playing, () => (this.isWaiting = false));
    on('play', MediaStatus.played, () => {
      this.wait();
      this.tell('play');
    });
    on('pause', MediaStatus.paused, () => {
      this.isWaiting = false;
      if (!element.ended) this.tell('pause');
    });
    on('ended', MediaStatus.ended, () => (this.state = 'pause'));
    on('seeked', MediaStatus.seeked, () => {
      if (!this.isJumping) this.options.onOwn(this.state, element.currentTime);
      this.isJumping = false;
    });
    this.load();
  }

  follow(): void {
    const { element } = this;
    const media = this.options.media();
    if (!media || element.readyState === HTMLMediaElement.HAVE_NOTHING) return;
    const { state, time, at } = media;
    const now = state === 'play' ? time + (performance.now() - at) / 1000 : time;
    const isOver = now >= element.duration;
    this.state = isOver ? 'pause' : state;
    if (this.state === 'pause' || Math.abs(element.currentTime - now) > TOLERANCE_SECONDS) {
      this.isJumping = true;
      element.currentTime = Math.min(now, element.duration);
    }
    // A pause right after it ends the attempt; a file that cannot be played says so by itself.
    if (this.state === 'play') void element.play().catch(() => {});
    else element.pause();
  }

  /** The own user leaves it: nobody's player goes on unseen. */
  stop(): void {
    if (this.state === 'pause') return;
    this.tell('pause');
    this.element.pause();
  }

  /** Loads a file that has failed once more. */
  retry(): void {
    if (!this.element.error) return;
    this.element.load();
    this.load();
  }

  destroy(): void {
    clearTimeout(this.timer);
    this.listeners.abort();
    this.element.pause();
    this.element.removeAttribute('src');
    this.element.load();
    this.element.remove();
  }

  private load(): void {
    this.isReported = this.options.reports.begin(this.element.src);
    this.report(MediaStatus.loading);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.report(MediaStatus.error);
      this.fail();
    }, ANSWER_MS);
  }

  private begin(): void {
    clearTimeout(this.timer);
    this.options.reports.succeeded(this.element.src);
    this.isReported = true;
    this.follow();
  }

  private fail(): void {
    clearTimeout(this.timer);
    this.options.reports.failed(this.element.src);
  }

  /** Once before each "playing": there callers go back to what they showed before the wait. */
  private wait(): void {
    if (!this.isWaiting) this.report(MediaStatus.waiting);
    this.isWaiting = true;
  }

  private report(status: number): void {
    if (this.isReported) this.options.onStatus(status);
  }

  private tell(command: MediaCommand): void {
    if (command === this.state) return;
    this.state = command;
    this.options.onOwn(command, this.element.currentTime);
  }
}
