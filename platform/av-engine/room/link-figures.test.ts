/*
 * Feeds two faked statistics reports through the reader, handing the first result to the second
 * call, and checks the figures for the time between.
 */
import { expect, test } from 'vitest';
import { readLink } from './link-figures';

/** Statistics of a connection at that time. */
function look(seconds: number, received: number, lost: number, videoBytes: number): RTCStatsReport {
  const entries = [
    { type: 'inbound-rtp', packetsReceived: received, packetsLost: lost },
    { type: 'outbound-rtp', kind: 'video', mid: '1', bytesSent: videoBytes, timestamp: 1000 * seconds },
    { type: 'remote-inbound-rtp', fractionLost: 0.04 },
    { type: 'candidate-pair', nominated: true, currentRoundTripTime: 0.12 },
  ];
  return new Map(entries.map((entry, at) => [String(at), entry])) as unknown as RTCStatsReport;
}

test('losses and bitrates are those since the look before', () => {
  const first = readLink(look(10, 1000, 500, 900_000), undefined);
  // Over 2 seconds 90 packets arrive and 10 are lost, so 10 of 100; 100,000 bytes are 800,000 bits
  // in 2000 ms.
  const second = readLink(look(12, 1090, 510, 1_000_000), first);
  expect(second).toMatchObject({
    roundTrip: 120,
    upLoss: 4,
    downLoss: 10,
    videoBitrate: 400,
    screenBitrate: 0,
  });
});
