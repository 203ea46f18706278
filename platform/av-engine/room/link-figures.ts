/*
 * Turns the running totals of a WebRTC statistics report into figures for the time since the
 * previous reading. Nothing is remembered here: each result carries its counters, and the caller
 * passes it back as `before` the next time.
 */
import { MEDIA_KINDS } from '../wire';

export interface LinkFigures {
  /** Milliseconds. */
  roundTrip: number;
  /** Percent since the previous reading. */
  upLoss: number;
  downLoss: number;
  /** kbit/s */
  videoBitrate: number;
  screenBitrate: number;
  counters: Counters;
}

interface Counters {
  at: number;
  received: number;
  lost: number;
  videoBytes: number;
  screenBytes: number;
}

const START: Counters = { at: 0, received: 0, lost: 0, videoBytes: 0, screenBytes: 0 };
/**
 * An offer adds its transceivers in the order of MEDIA_KINDS, so the index there is compared with
 * the `mid` of a stream.
 */
const SCREEN_LINE = String(MEDIA_KINDS.indexOf('sub'));

/** Figures of one connection since the previous reading. */
export function readLink(stats: RTCStatsReport, before: LinkFigures | undefined): LinkFigures {
  const last = before?.counters ?? START;
  const now: Counters = { ...START };
  let roundTrip = 0;
  let upLoss = 0;
  stats.forEach((entry) => {
    if (entry.type === 'inbound-rtp') {
      now.received += entry.packetsReceived ?? 0;
      // Duplicates can make a stream's count negative, which must not hide the losses of another.
      now.lost += Math.max(0, entry.packetsLost ?? 0);
    } else if (entry.type === 'outbound-rtp' && entry.kind === 'video') {
      now.at = entry.timestamp;
      if (entry.mid === SCREEN_LINE) now.screenBytes += entry.bytesSent ?? 0;
      else now.videoBytes += entry.bytesSent ?? 0;
    } else if (entry.type === 'remote-inbound-rtp') {
      upLoss = Math.max(upLoss, 100 * (entry.fractionLost ?? 0));
    } else if (entry.type === 'candidate-pair' && entry.nominated) {
      roundTrip = Math.max(roundTrip, 1000 * (entry.currentRoundTripTime ?? 0));
    }
  });
  const lost = now.lost - last.lost;
  const packets = now.received - last.received + lost;
  // Bits per millisecond are kbit/s. A first reading has no interval and gives 0; `|| 1` avoids
  // dividing by zero between equal timestamps.
  const bitrate = (bytes: number) =>
    last.at ? Math.max(0, Math.round((8 * bytes) / (now.at - last.at || 1))) : 0;
  return {
    roundTrip,
    upLoss: Math.round(upLoss),
    downLoss: packets > 0 ? Math.round((100 * lost) / packets) : 0,
    videoBitrate: bitrate(now.videoBytes - last.videoBytes),
    screenBitrate: bitrate(now.screenBytes - last.screenBytes),
    counters: now,
  };
}
