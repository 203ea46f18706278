/*
 * Lets the back end speak in IM groups: notices, custom messages, texts and joins are built as
 * server messages and go through say, which records them for tests and then sends them to the
 * group, if there is one. In contrast, complete takes a finished message and pushes it to single
 * members, and onGone adds to the list that the caller handed in.
 */
import { GroupTip, type WireMessage } from '../../../im/wire';
import type { RoomMessenger } from '../../contract';
import { push, type ImGroups } from './groups';
import { groupTip, serverMessage } from './messages';
import type { ImTestHook } from './test-hook';

export type GoneListener = Parameters<RoomMessenger['onGone']>[0];

/** The back end's own messages to groups, and what it hears of their members. */
export function createMessenger(
  groups: ImGroups,
  goneListeners: GoneListener[],
  testHook: ImTestHook | undefined,
): RoomMessenger {
  function say(appId: string, groupId: string, message: WireMessage): void {
    // Recorded before the group is looked up, so tests also see messages whose group isn't found.
    testHook?.record(message);
    groups.find(appId, groupId)?.send(message);
  }

  return {
    notice: (appId, groupId, userDefinedField) =>
      say(appId, groupId, serverMessage('TIMGroupSystemNoticeElem', groupId, { userDefinedField })),
    // The sender is split off from the payload; if it is undefined, serverMessage falls back to
    // ADMINISTRATOR.
    custom: (appId, groupId, { from, ...payload }) =>
      say(appId, groupId, serverMessage('TIMCustomElem', groupId, payload, from)),
    text: (appId, groupId, text) => say(appId, groupId, serverMessage('TIMTextElem', groupId, { text })),
    joined: (appId, groupId, userId) => say(appId, groupId, groupTip(groupId, GroupTip.joined, userId)),
    complete(appId, message, isReached) {
      // Members whom isReached reports as served are left out, so they don't get the message a
      // second time from here.
      for (const member of groups.find(appId, message.to)?.members ?? []) {
        if (!isReached(member.state.userId)) push(member, message);
      }
    },
    onlineUsers: (appId, groupId) => groups.find(appId, groupId)?.userIds() ?? [],
    onGone: (listener) => void goneListeners.push(listener),
  };
}
