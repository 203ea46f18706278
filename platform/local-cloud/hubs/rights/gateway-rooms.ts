import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices } from '../../contract';
import { studentOf } from './class-members';
import { mayTalk, watchedLive } from './live-chat';
import { liveAt, mayEnter } from './may-enter';

/** Who enters the gateway's rooms, and how much he says there. */
export function gatewayRooms({ world, signatures, rates }: CloudServices) {
  /** Undefined where a room belongs to no class and no live. */
  function appOf(room: string): string | undefined {
    if (liveAt(world, room)) return PUBLIC_CLASS_APP_ID;
    const isClass = Object.values(world.data.lessons).some(({ room_id }) => room_id === room);
    return isClass ? BIG_CLASS_APP_ID : undefined;
  }

  /** Only the rooms of classes and lives ask for a proof: elsewhere anybody can bear a member's name. */
  const rateKey = (room: string, userId: string) => `gateway ${room} ${userId}`;

  return {
    appOf,
    /** Clients go by the sender's name, so in classes and lives that name must be proven. */
    isMember(userId: string, room: string, sign: string): boolean {
      const appId = appOf(room);
      if (!appId) return true;
      return signatures.verify(appId, userId, sign) && mayEnter(world, appId, room, userId, 'group');
    },
    mayEnterNow: (userId: string, room: string): boolean => rates.take('entry', rateKey(room, userId)),
    mayTalkNow(userId: string, room: string): boolean {
      const live = watchedLive(world, room, userId);
      if (live) return mayTalk(rates, live, userId);
      const isStaff = appOf(room) === BIG_CLASS_APP_ID && !studentOf(world, userId);
      return rates.take(isStaff ? 'flow' : 'message', rateKey(room, userId));
    },
  };
}
