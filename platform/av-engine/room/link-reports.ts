import type { RoomFigures } from '../media-room';
import { readLink, type LinkFigures } from './link-figures';
import type { Members } from './members';

/** Reading the statistics of a connection costs more than the connection: in a full room they take turns. */
const LINKS_PER_REPORT = 4;

const worst = (values: number[]) => Math.max(0, ...values);

/** Sums up the statistics of all media connections. */
export class LinkReports {
  private readonly links = new Map<string, LinkFigures>();
  private next = 0;

  constructor(private readonly members: Members) {}

  async read(): Promise<Omit<RoomFigures, 'isConnected'>> {
    await this.readNext();
    const links = [...this.links.values()];
    return {
      roundTrip: worst(links.map(({ roundTrip }) => roundTrip)),
      upLoss: worst(links.map(({ upLoss }) => upLoss)),
      downLoss: worst(links.map(({ downLoss }) => downLoss)),
      // Everybody gets the same picture: the largest rate is the stream's own.
      videoBitrate: worst(links.map(({ videoBitrate }) => videoBitrate)),
      screenBitrate: worst(links.map(({ screenBitrate }) => screenBitrate)),
      users: [...this.links].map(([userId, { roundTrip, downLoss }]) => ({ userId, roundTrip, downLoss })),
    };
  }

  private async readNext(): Promise<void> {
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
}
