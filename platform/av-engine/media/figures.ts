/*
 * Polls the room on a timer and turns its figures into two events, one for network quality and one
 * for statistics. Each round sends nothing without figures, and only a `Down` quality while the
 * room is not connected. The processor's load is the change between two readings, so the counters
 * of the last one are kept from round to round.
 */
import { NetworkQuality, VideoStreamType } from '../constants';
import type { AvHost, EngineStatistics } from '../contract';
import type { EngineEventHub } from '../events';
import type { MediaRoom, RoomFigures } from '../media-room';

const REPORT_MS = 2000;

/**
 * Strictest first, since the search takes the first row that fits; with the loosest first, all
 * within 600 and 20 would be `Bad`.
 */
const QUALITY_LIMITS: [quality: NetworkQuality, roundTrip: number, loss: number][] = [
  [NetworkQuality.Excellent, 100, 2],
  [NetworkQuality.Good, 200, 5],
  [NetworkQuality.Poor, 300, 10],
  [NetworkQuality.Bad, 600, 20],
];

function qualityOf(roundTrip: number, loss: number): NetworkQuality {
  // Both values must fit the same row: a round trip of 80 with a loss of 7 fails the first two and
  // gives `Poor`.
  const fitting = QUALITY_LIMITS.find(([, most, mostLoss]) => roundTrip <= most && loss <= mostLoss);
  return fitting?.[0] ?? NetworkQuality.VeryBad;
}

/** Reports network quality and statistics while the client is in a room. */
export class Figures {
  private timer: ReturnType<typeof setInterval> | undefined;
  private processor = { idle: 0, total: 0 };

  constructor(
    private readonly events: EngineEventHub,
    private readonly room: MediaRoom,
    private readonly host: AvHost,
  ) {}

  start(): void {
    this.stop();
    // The result is dropped: this call only sets the baseline, so that the first report covers the
    // time since the start.
    void this.systemCpu();
    this.timer = setInterval(() => void this.report(), REPORT_MS);
  }

  stop(): void {
    clearInterval(this.timer);
  }

  private async report(): Promise<void> {
    const figures = await this.room.figures();
    if (!figures) return;
    if (!figures.isConnected) {
      return this.events.emit('onNetworkQuality', { userId: '', quality: NetworkQuality.Down }, []);
    }
    const { upLoss, downLoss, users } = figures;
    const rtt = Math.round(figures.roundTrip);
    const quality = qualityOf(rtt, Math.max(upLoss, downLoss));
    const remote = users.map((user) => ({
      userId: user.userId,
      quality: qualityOf(user.roundTrip, user.downLoss),
    }));
    this.events.emit('onNetworkQuality', { userId: '', quality }, remote);
    const systemCpu = await this.systemCpu();
    this.events.emit('onStatistics', {
      rtt,
      upLoss,
      downLoss,
      systemCpu,
      localStatisticsArray: bitrates(figures),
    });
  }

  /** Percent since the last call. */
  private async systemCpu(): Promise<number> {
    const figures = await this.host.systemInfo?.();
    const times = figures?.cpus.map((cpu) => cpu.times) ?? [];
    const now = { idle: 0, total: 0 };
    for (const { idle, total } of times) {
      now.idle += idle;
      now.total += total;
    }
    const before = this.processor;
    this.processor = now;
    // Grown by 1000, of which 750 idle, gives 25; without processor readings the sums are 0 and so
    // is the answer.
    const passed = now.total - before.total;
    return passed > 0 ? Math.round(100 * (1 - (now.idle - before.idle) / passed)) : 0;
  }
}

function bitrates({ videoBitrate, screenBitrate }: RoomFigures): EngineStatistics['localStatisticsArray'] {
  return [
    { streamType: VideoStreamType.TRTCVideoStreamTypeBig, videoBitrate },
    { streamType: VideoStreamType.TRTCVideoStreamTypeSub, videoBitrate: screenBitrate },
  ].filter((stream) => stream.videoBitrate > 0);
}
