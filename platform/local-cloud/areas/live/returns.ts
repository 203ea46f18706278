import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices } from '../../contract';
import { MINUTE, SECOND } from '../../world/clock';
import type { Live } from '../../world/model';
import { isWatching, type Studio } from '../../world/studio-model';
import type { Connections } from './connections';
import type { Viewers } from './viewers';

const RETURN_WITHIN = 30 * SECOND;

interface Members {
  endPart(live: Live, studio: Studio, userId: string): void;
  viewers: Pick<Viewers, 'leave'>;
  connections: Pick<Connections, 'goOn'>;
}

/**
 * Lives go on after a restart of the server: their members come back by themselves. Whoever doesn't in time is
 * treated as one whose connection was lost.
 */
export function awaitReturns(
  { world, media, messenger }: CloudServices,
  { endPart, viewers, connections }: Members,
) {
  const awaited = new Set<object>();

  const isConnected = ({ room_id }: Live, userId: string) =>
    media.has(PUBLIC_CLASS_APP_ID, room_id, userId) ||
    messenger.onlineUsers(PUBLIC_CLASS_APP_ID, room_id).includes(userId);

  /** After the next restart the server has to know for how long it was away. */
  function noteTime(): void {
    for (const { studio } of Object.values(world.data.lives))
      if (studio?.push.state) studio.push.seen = world.now();
    world.later(MINUTE, noteTime);
  }

  function awaitMembers(live: Live, studio: Studio): void {
    const { presences, stage, push } = studio;
    const teachers = new Set(
      [...Object.keys(presences), ...Object.keys(stage), push.user_id].filter(Boolean),
    );
    const before = { ...presences };
    const watching = Object.values(studio.viewers).filter(isWatching);
    if (teachers.size + watching.length === 0) return;
    Object.values(before).forEach((presence) => awaited.add(presence));
    world.later(RETURN_WITHIN, () => {
      awaited.clear();
      for (const userId of teachers) {
        // Who has entered anew has another presence, and may still be connecting.
        if (studio.presences[userId] === before[userId] && !isConnected(live, userId))
          endPart(live, studio, userId);
      }
      for (const viewer of watching) {
        if (studio.viewers[viewer.user_id] === viewer) viewers.leave({ live, studio }, viewer.user_id);
      }
    });
  }

  for (const live of Object.values(world.data.lives)) {
    if (!live.studio) continue;
    connections.goOn({ live, studio: live.studio });
    awaitMembers(live, live.studio);
  }
  noteTime();
  world.onReset(noteTime);

  return {
    isConnected,
    /** Perhaps this teacher's earlier client has ended with the server. */
    isMissing: (live: Live, userId: string): boolean => {
      const presence = live.studio?.presences[userId];
      return Boolean(presence && awaited.has(presence) && !isConnected(live, userId));
    },
  };
}

export type Returns = ReturnType<typeof awaitReturns>;
