import type { MediaCommand } from '../wire';
import type { MediaState } from '../model/state';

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

export interface PlayerOptions {
  onStatus(status: number): void;
  /** The user of this window played, paused or jumped; what others did is only followed. */
  onOwn(command: MediaCommand, time: number): void;
}

/** A media element that follows the others and tells what its own user does. */
export class SyncedPlayer {
  private followed: MediaCommand = 'pause';
  private expectedTime = 0;
  private readonly listeners = new AbortController();

  constructor(
    readonly element: HTMLMediaElement,
    private readonly options: PlayerOptions,
  ) {
    const listen = (name: string, action: () => void) =>
      element.addEventListener(name, action, { signal: this.listeners.signal });
    const { onStatus } = options;
    listen('error', () => onStatus(MediaStatus.error));
    listen('loadedmetadata', () => onStatus(MediaStatus.loaded));
    listen('waiting', () => onStatus(MediaStatus.waiting));
    listen('timeupdate', () => onStatus(MediaStatus.timeUpdate));
    listen('playing', () => onStatus(MediaStatus.playing));
    listen('ended', () => onStatus(MediaStatus.ended));
    listen('play', () => {
      onStatus(MediaStatus.played);
      this.tell('play');
    });
    listen('pause', () => {
      onStatus(MediaStatus.paused);
      if (!element.ended) this.tell('pause');
    });
    listen('seeked', () => {
      onStatus(MediaStatus.seeked);
      if (Math.abs(element.currentTime - this.expectedTime) > TOLERANCE_SECONDS)
        this.tell(this.followed, true);
    });
    onStatus(MediaStatus.loading);
  }

  follow({ state, time, at }: MediaState): void {
    this.followed = state;
    const now = state === 'play' ? time + (performance.now() - at) / 1000 : time;
    this.expectedTime = now;
    if (Math.abs(this.element.currentTime - now) > TOLERANCE_SECONDS || state === 'pause') {
      this.element.currentTime = now;
    }
    if (state === 'play') void this.element.play().catch(() => this.options.onStatus(MediaStatus.error));
    else this.element.pause();
  }

  destroy(): void {
    this.listeners.abort();
    this.element.pause();
    this.element.removeAttribute('src');
    this.element.load();
    this.element.remove();
  }

  private tell(command: MediaCommand, jumped = false): void {
    if (command === this.followed && !jumped) return;
    this.followed = command;
    this.expectedTime = this.element.currentTime;
    this.options.onOwn(command, this.element.currentTime);
  }
}

/** Callers name local videos with the secure scheme, which the local storage does not speak. */
export function loadableAddress(url: string): string {
  return url.replace(/^https:\/\/(127\.0\.0\.1|localhost)(?=[:/])/, 'http://$1');
}
