import type { LevelMeter } from './level';

const LOOK_MS = 20;
/** Noise that remains after noise suppression is below this volume. */
const QUIET_VOLUME = 12;
/** Longer than the pauses between sentences. */
const HOLD_MS = 2000;

/** A noise gate: detects silence, so that it needs no encoder for every listener. */
export class VoiceGate {
  private timer: ReturnType<typeof setInterval> | undefined;
  private lastVoice = 0;
  private closed = false;

  constructor(
    private readonly meter: LevelMeter,
    private readonly changed: () => void,
  ) {}

  get isClosed(): boolean {
    return this.closed;
  }

  setActive(active: boolean): void {
    if (active === (this.timer !== undefined)) return;
    clearInterval(this.timer);
    this.closed = false;
    this.lastVoice = performance.now();
    this.timer = active ? setInterval(() => this.look(), LOOK_MS) : undefined;
  }

  private look(): void {
    const now = performance.now();
    if (this.meter.volume() > QUIET_VOLUME) this.lastVoice = now;
    const closed = now - this.lastVoice > HOLD_MS;
    if (closed === this.closed) return;
    this.closed = closed;
    this.changed();
  }
}
