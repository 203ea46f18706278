/*
 * Keeps the SDK's latest report on volumes and on the connection, so that a room can read both at
 * any time without waiting. Each report replaces the one before; until the first arrives, there
 * are no levels and all figures are 0.
 */
import type { TRTCStatistics } from 'trtc-sdk-v5';
import type { UserVolume } from '../contract';
import type { RoomFigures } from '../media-room';
import { volumeOf } from '../sound/level';
import type { RtcClient } from './sdk';

const LEVELS_MS = 100;

/** The SDK's latest measurements. */
export class Reports {
  /** Of everybody else whose sound is published. */
  levels: UserVolume[] = [];
  private statistics: TRTCStatistics | undefined;

  constructor(client: RtcClient) {
    client.on('statistics', (statistics) => (this.statistics = statistics));
    client.on('audio-volume', ({ result }) => {
      const others = result.filter(({ userId }) => userId !== '');
      // The SDK counts volume from 0 to 100, `volumeOf` gets a share: 50 becomes 0.5.
      this.levels = others.map(({ userId, volume }) => ({ userId, volume: volumeOf(volume / 100) }));
    });
    // The second argument keeps the reports coming while the page is in the background.
    client.enableAudioVolumeEvaluation(LEVELS_MS, true);
  }

  figures(): Omit<RoomFigures, 'isConnected'> {
    const { rtt = 0, upLoss = 0, downLoss = 0, localStatistics } = this.statistics ?? {};
    // A picture that is not being sent has no entry and counts as 0.
    const bitrateOf = (type: 'big' | 'sub') =>
      localStatistics?.video.find(({ videoType }) => videoType === type)?.bitrate ?? 0;
    return {
      roundTrip: rtt,
      upLoss,
      downLoss,
      videoBitrate: bitrateOf('big'),
      screenBitrate: bitrateOf('sub'),
      // The cloud does not tell how well the others are connected to it.
      users: [],
    };
  }
}
