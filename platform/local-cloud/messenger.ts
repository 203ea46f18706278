import type { GroupTalk, RoomMessenger } from './contract';

type GoneListener = Parameters<RoomMessenger['onGone']>[0];
type MessageListener = Parameters<GroupTalk['onMessage']>[0];

/** Proxy for the messenger: areas and hubs need one when they are created, the IM hub provides it later. */
export function createMessengerRelay() {
  let target: RoomMessenger;
  const listeners: GoneListener[] = [];
  const messageListeners: MessageListener[] = [];

  const relay: RoomMessenger & GroupTalk = {
    notice: (...notice) => target.notice(...notice),
    custom: (...message) => target.custom(...message),
    text: (...message) => target.text(...message),
    joined: (...member) => target.joined(...member),
    onlineUsers: (...group) => target.onlineUsers(...group),
    onGone: (listener) => void listeners.push(listener),
    passedOn: (...message) => messageListeners.forEach((listener) => listener(...message)),
    onMessage: (listener) => void messageListeners.push(listener),
  };

  return {
    relay,
    connect(messenger: RoomMessenger) {
      target = messenger;
      messenger.onGone((...gone) => listeners.forEach((listener) => listener(...gone)));
    },
  };
}
