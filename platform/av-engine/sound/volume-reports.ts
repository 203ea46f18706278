import type { UserVolume } from '../contract';
import type { EngineEventHub } from '../events';
import type { MediaRoom } from '../media-room';
import type { Microphone } from './microphone';

/** Measures more often than it reports: a single packet may lie between two syllables. */
const MEASURES_PER_REPORT = 2;

/** Reports at a fixed interval the volume of everybody whose sound is on. */
export class VolumeReports {
  private timer: ReturnType<typeof setInterval> | undefined;
  private loudest = new Map<string, number>();
  private measures = 0;

  constructor(
    private readonly events: EngineEventHub,
    private readonly room: MediaRoom,
    private readonly microphone: Microphone,
  ) {}

  /** Milliseconds; 0 ends the reports. */
  setInterval(interval: number): void {
    clearInterval(this.timer);
    this.timer = interval > 0 ? setInterval(() => this.measure(), interval / MEASURES_PER_REPORT) : undefined;
  }

  private measure(): void {
    this.room.levels().forEach((level) => this.add(level));
    if (this.microphone.track) this.add({ userId: '', volume: this.microphone.level('sent') });
    if (++this.measures % MEASURES_PER_REPORT === 0) this.report();
  }

  private add({ userId, volume }: UserVolume): void {
    this.loudest.set(userId, Math.max(volume, this.loudest.get(userId) ?? 0));
  }

  private report(): void {
    const volumes: UserVolume[] = [...this.loudest].map(([userId, volume]) => ({ userId, volume }));
    this.loudest.clear();
    if (volumes.length === 0) return;
    const total = Math.max(...volumes.map(({ volume }) => volume));
    this.events.emit('onUserVoiceVolume', volumes, volumes.length, total);
  }
}
