import type { CloudServices, RoomMessenger } from './contract';

type GoneListener = Parameters<RoomMessenger['onGone']>[0];

/**
 * Areas and hubs hold this one from the start; what they say goes to the hub that carries the groups,
 * as soon as there is one.
 */
export function createMessengerRelay(log: CloudServices['log']) {
  let target: RoomMessenger | undefined;
  const listeners: GoneListener[] = [];
  const unheard = (groupId: string) => log('info', `No message hub: nothing sent to group ${groupId}`);

  const relay: RoomMessenger = {
    notice(appId, groupId, field) {
      if (target) target.notice(appId, groupId, field);
      else unheard(groupId);
    },
    custom(appId, groupId, message) {
      if (target) target.custom(appId, groupId, message);
      else unheard(groupId);
    },
    text(appId, groupId, text) {
      if (target) target.text(appId, groupId, text);
      else unheard(groupId);
    },
    joined(appId, groupId, userId) {
      if (target) target.joined(appId, groupId, userId);
      else unheard(groupId);
    },
    onlineUsers: (appId, groupId) => target?.onlineUsers(appId, groupId) ?? [],
    onGone: (listener) => void listeners.push(listener),
  };

  return {
    relay,
    connect(messenger: RoomMessenger) {
      target = messenger;
      messenger.onGone((...gone) => listeners.forEach((listener) => listener(...gone)));
    },
  };
}
