import type { MediaCommand } from '../wire';
import type { MediaState } from '../model/outline';
import type { FailureReports } from './failures';

const MediaStatus = {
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

/** Largest difference to the common position before a player seeks. */
const TOLERANCE_SECONDS = 0.8;
/** Loading counts as failed by then: rooms cover the board until they get a status. */
const ANSWER_MS = 30_000;

interface PlayerOptions {
  reports: FailureReports;
  /** Common playback state of the class. */
  media(): MediaState | undefined;
  onStatus(status: number): void;
  /** Called when this window's user plays, pauses or seeks; not for changes by others. */
  onOwn(command: MediaCommand, time: number): void;
}

/** A media element synchronised with the other members' players. */
export class SyncedPlayer {
  /** The common state, as last received or sent. */
  private state: MediaCommand = 'pause';
  private isJumping = false;
  private isWaiting = false;
  private isReported = true;
  private hasFailed = false;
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
      // Browsers pause films without sound in hidden pages: the others go on.
      if (!element.ended && !document.hidden) this.tell('pause');
    });
    on('ended', MediaStatus.ended, () => (this.state = 'pause'));
    on('seeked', MediaStatus.seeked, () => {
      if (!this.isJumping) this.options.onOwn(this.state, element.currentTime);
      this.isJumping = false;
    });
    const comeBack = () => document.hidden || this.follow();
    document.addEventListener('visibilitychange', comeBack, { signal: this.listeners.signal });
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
    // `play` rejects when a pause follows at once; real failures raise an "error" event.
    if (this.state === 'play') void element.play().catch(() => {});
    else element.pause();
  }

  /** Pauses for all members, also from a hidden page. */
  stop(): void {
    this.tell('pause');
    this.element.pause();
  }

  /** Loads a file again that has failed or taken too long. */
  retry(): void {
    if (!this.hasFailed) return;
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
    this.hasFailed = false;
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
    this.hasFailed = false;
    this.options.reports.succeeded(this.element.src);
    this.isReported = true;
    this.follow();
  }

  private fail(): void {
    clearTimeout(this.timer);
    this.hasFailed = true;
    this.options.reports.failed(this.element.src);
  }

  /** Reports "waiting" once before each "playing", as rooms expect the two in pairs. */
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
