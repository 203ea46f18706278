import type { UserVolume } from '../contract';
import type { EngineEventHub } from '../events';
import type { Members } from '../room/members';
import { volumeOf } from './level';
import type { Microphone } from './microphone';

/** Looks more often than it reports: a single packet may lie between two syllables. */
const LOOKS_PER_REPORT = 2;
/** A level that old belongs to sound that has ended. */
const FRESH_MS = 500;

/** Tells at a steady pace how loud everybody is whose sound is on. */
export class VolumeReports {
  private timer: ReturnType<typeof setInterval> | undefined;
  private loudest = new Map<string, number>();
  private looks = 0;

  constructor(
    private readonly events: EngineEventHub,
    private readonly members: Members,
    private readonly microphone: Microphone,
  ) {}

  /** Milliseconds; 0 ends the reports. */
  setInterval(interval: number): void {
    clearInterval(this.timer);
    this.timer = interval > 0 ? setInterval(() => this.look(), interval / LOOKS_PER_REPORT) : undefined;
  }

  private look(): void {
    const audible = this.members.all().filter(({ record }) => record.audio);
    for (const peer of audible) this.hear(peer.userId, levelOf(peer.receiver('audio')));
    if (this.microphone.track) this.hear('', this.microphone.level('sent'));
    if (++this.looks % LOOKS_PER_REPORT === 0) this.report();
  }

  private hear(userId: string, volume: number): void {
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

function levelOf(receiver: RTCRtpReceiver | undefined): number {
  const source = receiver?.getSynchronizationSources()[0];
  const now = performance.timeOrigin + performance.now();
  if (!source || now - source.timestamp > FRESH_MS) return 0;
  return volumeOf(source.audioLevel ?? 0);
}
