import type { CloudServices, GroupTalk, RoomMessenger } from './contract';

type GoneListener = Parameters<RoomMessenger['onGone']>[0];
type MessageListener = Parameters<GroupTalk['onMessage']>[0];

/** Proxy for the messenger: areas and hubs need one when they are created, the IM hub provides it later. */
export function createMessengerRelay(log: CloudServices['log']) {
  let target: RoomMessenger;
  const listeners: GoneListener[] = [];
  const messageListeners: MessageListener[] = [];
  const saidListeners: MessageListener[] = [];

  /** An area that fails neither keeps the news from the others nor makes the sender's message a failure. */
  function tellEach<News extends unknown[]>(areas: ((...news: News) => void)[], ...news: News): void {
    for (const listener of areas) {
      try {
        listener(...news);
      } catch (error) {
        log('error', `After news of a group: ${error instanceof Error ? error.stack : error}`);
      }
    }
  }

  const relay: RoomMessenger & GroupTalk = {
    notice: (...notice) => target.notice(...notice),
    custom: (...message) => target.custom(...message),
    text: (...message) => target.text(...message),
    complete(appId, message, isReached) {
      target.complete(appId, message, isReached);
      tellEach(saidListeners, appId, message);
    },
    joined: (...member) => target.joined(...member),
    onlineUsers: (...group) => target.onlineUsers(...group),
    onGone: (listener) => void listeners.push(listener),
    passedOn: (...message) => tellEach([...messageListeners, ...saidListeners], ...message),
    onMessage: (listener) => void messageListeners.push(listener),
    onSaid: (listener) => void saidListeners.push(listener),
  };

  return {
    relay,
    connect(messenger: RoomMessenger) {
      target = messenger;
      messenger.onGone((...gone) => tellEach(listeners, ...gone));
    },
  };
}
