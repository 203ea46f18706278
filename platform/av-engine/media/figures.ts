import { NetworkQuality, VideoStreamType } from '../constants';
import type { AvHost, EngineStatistics, UserQuality } from '../contract';
import type { EngineEventHub } from '../events';
import type { Members } from '../room/members';
import type { Room } from '../room/room';
import { readLink, type LinkFigures } from './link-figures';

const REPORT_MS = 2000;
/** Asking a connection for its figures costs more than the connection: in a full room they take turns. */
const LINKS_PER_REPORT = 4;

const QUALITY_LIMITS: [quality: NetworkQuality, roundTrip: number, loss: number][] = [
  [NetworkQuality.Excellent, 100, 2],
  [NetworkQuality.Good, 200, 5],
  [NetworkQuality.Poor, 300, 10],
  [NetworkQuality.Bad, 600, 20],
];

export function qualityOf(roundTrip: number, loss: number): NetworkQuality {
  const fitting = QUALITY_LIMITS.find(([, most, mostLoss]) => roundTrip <= most && loss <= mostLoss);
  return fitting?.[0] ?? NetworkQuality.VeryBad;
}

const worst = (values: number[]) => Math.max(0, ...values);

/** Reports network quality and statistics while the client is in a room. */
export class Figures {
  private timer: ReturnType<typeof setInterval> | undefined;
  private readonly links = new Map<string, LinkFigures>();
  private processor = { idle: 0, total: 0 };
  private next = 0;

  constructor(
    private readonly events: EngineEventHub,
    private readonly room: Room,
    private readonly members: Members,
    private readonly host: AvHost,
  ) {}

  start(): void {
    this.stop();
    this.systemCpu();
    this.timer = setInterval(() => void this.report(), REPORT_MS);
  }

  stop(): void {
    clearInterval(this.timer);
    this.links.clear();
  }

  private async report(): Promise<void> {
    if (!this.room.isConnected) {
      return this.events.emit('onNetworkQuality', { userId: '', quality: NetworkQuality.Down }, []);
    }
    const toHub = this.room.roundTrip().catch(() => Infinity);
    await this.askLinks();
    const links = [...this.links.values()];
    const rtt = Math.round(links.length ? worst(links.map(({ roundTrip }) => roundTrip)) : await toHub);
    const upLoss = worst(links.map((link) => link.upLoss));
    const downLoss = worst(links.map((link) => link.downLoss));
    if (!this.room.isConnected) return;

    const remote: UserQuality[] = [...this.links].map(([userId, link]) => ({
      userId,
      quality: qualityOf(link.roundTrip, link.downLoss),
    }));
    const quality = qualityOf(rtt, Math.max(upLoss, downLoss));
    this.events.emit('onNetworkQuality', { userId: '', quality }, remote);
    this.events.emit('onStatistics', {
      rtt,
      upLoss,
      downLoss,
      systemCpu: this.systemCpu(),
      localStatisticsArray: this.bitrates(links),
    });
  }

  private async askLinks(): Promise<void> {
    const connected = this.members.all().filter((peer) => peer.connected);
    for (const userId of this.links.keys()) {
      if (!connected.some((peer) => peer.userId === userId)) this.links.delete(userId);
    }
    const turn = Array.from({ length: Math.min(LINKS_PER_REPORT, connected.length) }, () => {
      return connected[this.next++ % connected.length]!;
    });
    await Promise.all(
      turn.map(async ({ userId, connected: link }) => {
        const stats = await link?.stats();
        if (stats) this.links.set(userId, readLink(stats, this.links.get(userId)));
      }),
    );
  }

  /** Everybody gets the same picture: the largest rate is the stream's own. */
  private bitrates(links: LinkFigures[]): EngineStatistics['localStatisticsArray'] {
    const rates: [VideoStreamType, number][] = [
      [VideoStreamType.TRTCVideoStreamTypeBig, worst(links.map(({ videoBitrate }) => videoBitrate))],
      [VideoStreamType.TRTCVideoStreamTypeSub, worst(links.map(({ screenBitrate }) => screenBitrate))],
    ];
    return rates
      .filter(([, videoBitrate]) => videoBitrate > 0)
      .map(([streamType, videoBitrate]) => ({ streamType, videoBitrate }));
  }

  private systemCpu(): number {
    const times = this.host.systemInfo?.().cpus.map((cpu) => cpu.times) ?? [];
    const now = { idle: 0, total: 0 };
    for (const { idle, total } of times) {
      now.idle += idle;
      now.total += total;
    }
    const before = this.processor;
    this.processor = now;
    const passed = now.total - before.total;
    return passed > 0 ? Math.round(100 * (1 - (now.idle - before.idle) / passed)) : 0;
  }
}
