import type { MediaKind, Want } from '../wire';

interface PictureWish {
  /** A view shows it, and somebody can see that view. */
  on: boolean;
  small: boolean;
  width: number;
}

const NO_PICTURE: PictureWish = { on: false, small: false, width: 0 };

/** What this client wants to receive, whoever is in the room already. */
export class Wishes {
  private receiveSound = true;
  private readonly muted = new Set<string>();
  private readonly pictures = new Map<string, PictureWish>();

  /** `changed` without a user: everybody. */
  constructor(private readonly changed: (userId?: string) => void) {}

  of(userId: string, kind: MediaKind): Want {
    if (kind === 'audio') return { kind, ...NO_PICTURE, on: this.receiveSound && !this.muted.has(userId) };
    return { kind, ...(this.pictures.get(`${kind} ${userId}`) ?? NO_PICTURE) };
  }

  setReceiveSound(flag: boolean): void {
    this.receiveSound = flag;
    this.changed();
  }

  mute(userId: string, muted: boolean): void {
    if (muted) this.muted.add(userId);
    else this.muted.delete(userId);
    this.changed(userId);
  }

  setPicture(userId: string, kind: MediaKind, wish: Partial<PictureWish>): void {
    const key = `${kind} ${userId}`;
    this.pictures.set(key, { ...NO_PICTURE, ...this.pictures.get(key), ...wish });
    this.changed(userId);
  }
}
