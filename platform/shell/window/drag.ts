import type { Frame } from './frame';
import { inBackground } from '../in-background';

interface Place {
  x: number;
  y: number;
}

/** Moves a window with the pointer; while one move is running, only the latest position is kept. */
export class Drag {
  private next: Place | undefined;
  private isMoving = false;

  constructor(private readonly frame: Frame) {}

  follow(place: Place): void {
    if (this.frame.state !== 'normal') return;
    this.next = place;
    if (!this.isMoving) inBackground(this.move());
  }

  private async move(): Promise<void> {
    this.isMoving = true;
    try {
      while (this.next) {
        const place = this.next;
        this.next = undefined;
        await this.frame.move(place);
      }
    } finally {
      this.isMoving = false;
    }
  }
}
