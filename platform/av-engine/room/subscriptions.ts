/*
 * Remembers which sound and pictures this client wants, for any user id at any time. Each setter
 * stores the choice first and then calls `changed`, so a listener that reads `of` inside the call
 * sees the new state.
 */
import type { PictureSubscription } from '../media-room';
import type { MediaKind, Want } from '../wire';

const NO_PICTURE: PictureSubscription = { on: false, small: false, width: 0 };

/** Tracks that this client wants to receive, also of users who are not in the room yet. */
export class Subscriptions {
  private sound = true;
  private readonly muted = new Set<string>();
  private readonly pictures = new Map<string, PictureSubscription>();

  /** `changed` without a user: everybody. */
  constructor(private readonly changed: (userId?: string) => void) {}

  of(userId: string, kind: MediaKind): Want {
    if (kind === 'audio') return { kind, ...NO_PICTURE, on: this.sound && !this.muted.has(userId) };
    return { kind, ...(this.pictures.get(`${kind} ${userId}`) ?? NO_PICTURE) };
  }

  setSound(on: boolean): void {
    this.sound = on;
    this.changed();
  }

  mute(userId: string, muted: boolean): void {
    if (muted) this.muted.add(userId);
    else this.muted.delete(userId);
    this.changed(userId);
  }

  setPicture(userId: string, kind: MediaKind, change: Partial<PictureSubscription>): void {
    const key = `${kind} ${userId}`;
    // Later spreads win: a first `{ on: true }` gives on true, small false and width 0, and `{
    // width: 320 }` after it keeps on true.
    this.pictures.set(key, { ...NO_PICTURE, ...this.pictures.get(key), ...change });
    this.changed(userId);
  }
}
