/*
 * Puts a deadline on the steps of a student's connection and deletes the connection when it
 * passes. Whoever moves a connection on calls `start` again, and `stop` or `remove` when no answer
 * is awaited any more. The running clocks are held in one map, at most one for each student in a
 * live.
 */
import type { CloudServices } from '../../contract';
import { SECOND } from '../../world/clock';
import type { Live } from '../../world/model';
import type { Connection } from '../../world/studio-model';
import type { Place } from './connection-lists';

/** For every step of a connection. */
export const ANSWER_WITHIN = 30 * SECOND;

/**
 * Steps not reached are 0 and don't count. Invited at second 10 and agreed at second 15 gives
 * second 45.
 */
export const answerUntil = ({ invited_at, agreed_at, accepted_at }: Connection): number =>
  Math.max(invited_at, agreed_at, accepted_at) + ANSWER_WITHIN;

/** Ends connections whose next step doesn't come in time. */
export function createConnectionClocks(
  { world }: CloudServices,
  tellTimeout: (place: Place, userId: string) => void,
) {
  const deadlines = new Map<string, () => void>();
  // The live is part of the key, so a student's clocks in two lives don't stop each other.
  const key = ({ alive_id }: Live, userId: string) => `${alive_id} ${userId}`;

  function stop(live: Live, userId: string): void {
    deadlines.get(key(live, userId))?.();
    deadlines.delete(key(live, userId));
  }

  function start(place: Place, userId: string, left = ANSWER_WITHIN): void {
    // Without this the clock of the previous step would run on and end the connection too early.
    stop(place.live, userId);
    const expire = () => {
      // Deleted before the timeout is told, so whoever reads the lists then no longer finds the
      // student.
      delete place.studio.connections[userId];
      tellTimeout(place, userId);
    };
    deadlines.set(key(place.live, userId), world.later(left, expire));
  }

  return {
    start,
    stop,
    /** Takes a connection away, with its clock. */
    remove({ live, studio }: Place, userId: string): Connection | undefined {
      const connection = studio.connections[userId];
      stop(live, userId);
      delete studio.connections[userId];
      return connection;
    },
  };
}

export type ConnectionClocks = ReturnType<typeof createConnectionClocks>;
