import { GRACE_MS } from '../../../signalling/wire';
import type { CloudServices } from '../../contract';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import { MINUTE } from '../../world/clock';
import type { Lesson } from '../../world/model';
import type { Member } from '../../world/room-model';
import type { Access } from './access';

/** A page that gets no messages after this time counts as closed. */
const PRESENCE_WITHOUT_MESSAGES = 5 * MINUTE;

/** Members are in a class while they get its messages, by IM or the gateway, or are just entering. */
export function createPresence({ world, messenger, gateway }: CloudServices, access: Access) {
  /** When each member's page has last asked who it is. */
  const appearedAt = new WeakMap<Member, number>();

  const getsMessages = ({ room_id }: Lesson, { user_id }: Member) =>
    gateway.has(BIG_CLASS_APP_ID, room_id, user_id) ||
    messenger.onlineUsers(BIG_CLASS_APP_ID, room_id).includes(user_id);

  function depart(lesson: Lesson, member: Member): void {
    const { user_id: userId } = member;
    member.is_online = 0;
    // Everybody has left his share by this notice.
    if (lesson.room!.sharer === userId) lesson.room!.sharer = '';
    if (lesson.room!.multiShare.controller_id === userId) lesson.room!.multiShare = {};
    access.notice({ lesson }, { stateType: 'is_online', userId });
  }

  /** A member who has opened his page since `aloneSince` may still be entering and is checked later. */
  function departUnlessThere(lesson: Lesson, member: Member, aloneSince: number): void {
    const isNew = (appearedAt.get(member) ?? -Infinity) > aloneSince;
    if (member.is_online && !isNew && !getsMessages(lesson, member)) depart(lesson, member);
  }

  function memberAt(appId: string, roomId: string, userId: string): [Lesson, Member] | undefined {
    if (appId !== BIG_CLASS_APP_ID) return undefined;
    const lesson = Object.values(world.data.lessons).find(({ room_id }) => room_id === roomId);
    const member = lesson?.room?.members[userId];
    return lesson && member && [lesson, member];
  }

  messenger.onGone((appId, groupId, userId, hasLeft) => {
    const [lesson, member] = memberAt(appId, groupId, userId) ?? [];
    if (!lesson || !member) return;
    if (hasLeft) depart(lesson, member);
    else departUnlessThere(lesson, member, world.now() - GRACE_MS);
    void world.changed();
  });
  gateway.onLeft((...place) => {
    const [lesson, member] = memberAt(...place) ?? [];
    if (!lesson || !member) return;
    const leftAt = world.now();
    world.later(GRACE_MS, () => departUnlessThere(lesson, member, leftAt));
  });

  function appear(lesson: Lesson, member: Member): void {
    const now = world.now();
    appearedAt.set(member, now);
    member.is_online = 1;
    world.later(PRESENCE_WITHOUT_MESSAGES, () => departUnlessThere(lesson, member, now));
  }

  // Nobody tells that the leader of a share has not come back after a restart.
  for (const lesson of Object.values(world.data.lessons)) {
    const { members = {}, sharer = '', multiShare = {} } = lesson.room ?? {};
    const leaders = [sharer, multiShare.controller_id ?? ''].flatMap((id) => members[id] ?? []);
    leaders.forEach((member) => appear(lesson, member));
  }

  return { appear };
}

export type Presence = ReturnType<typeof createPresence>;
