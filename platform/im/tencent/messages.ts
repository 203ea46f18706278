/*
 * Translates messages between the form that rooms use and that of the SDK. `newIdentity` puts
 * sender, time and random number into the ID of a new message, and `toSdk` takes the last two out
 * again when it is sent. In the other direction `fromSdk` asks `payloadOf` for the content and
 * builds a room message around it, or drops the message when there is none.
 */
import TencentCloudChat, { type ChatSDK, type Message } from '@tencentcloud/chat';
import { messageTime } from '@common/message-id';
import type { ConversationType, ImClient, ImMessage, MessagePriority } from '../contract';

const { TYPES } = TencentCloudChat;

/**
 * Used for sending; `fromSdk` goes the other way by comparing with the same constants.
 */
const CONVERSATIONS: Record<ConversationType, TencentCloudChat.TYPES> = {
  CONV_GROUP: TYPES.CONV_GROUP,
  CONV_C2C: TYPES.CONV_C2C,
};
const PRIORITIES: Record<MessagePriority, TencentCloudChat.TYPES> = {
  MSG_PRIORITY_HIGH: TYPES.MSG_PRIORITY_HIGH,
  MSG_PRIORITY_NORMAL: TYPES.MSG_PRIORITY_NORMAL,
};

/** Sender, seconds and a random number of 32 bits: the service keeps the last two. */
export function newIdentity(userId: string): string {
  const [random] = crypto.getRandomValues(new Uint32Array(1));
  // For the user lu_1, the time 1767225600123 and the number 42 this gives lu_1-1767225600-42.
  return `${userId}-${Math.floor(messageTime() / 1000)}-${random}`;
}

/** Made anew for each attempt; by the identity, receivers and the service know a message that they have had. */
export function toSdk(
  sdk: ChatSDK,
  { ID, type, to, conversationType, priority, payload }: ImMessage,
  file: Pick<Parameters<ImClient['createFileMessage']>[0], 'payload' | 'onProgress'> | undefined,
): Message {
  // Skips the user id and reads the other parts as numbers, which counts on a user id without a
  // hyphen.
  const [, clientTime, random] = ID.split('-').map(Number);
  const options = {
    ...{ to, clientTime, random },
    conversationType: CONVERSATIONS[conversationType],
    priority: PRIORITIES[priority],
  };
  // A file decides before the type does. The payload is copied, so that fields set on the copy
  // don't reach the one kept for the next attempt.
  if (file) return sdk.createFileMessage({ ...options, ...file, payload: { ...file.payload } });
  return type === 'TIMTextElem'
    ? sdk.createTextMessage({ ...options, payload })
    : sdk.createCustomMessage({ ...options, payload });
}

/** Undefined for kinds that rooms don't know. */
export function fromSdk(message: Message): ImMessage | undefined {
  // Asked first, because the kind of message decides whether there is anything to translate.
  const payload = payloadOf(message);
  if (!payload) return undefined;
  const { ID, from, to, nick, avatar, time, type, conversationType, priority } = message;
  // Whatever is not C2C counts as a group message, and a priority other than high as normal.
  return {
    ...{ ID, from, to, nick, avatar, time, type, payload },
    conversationType: conversationType === TYPES.CONV_C2C ? 'CONV_C2C' : 'CONV_GROUP',
    priority: priority === TYPES.MSG_PRIORITY_HIGH ? 'MSG_PRIORITY_HIGH' : 'MSG_PRIORITY_NORMAL',
    elements: [{ type, content: payload }],
  } as unknown as ImMessage;
}

function payloadOf({ type, payload }: Message): object | undefined {
  switch (type) {
    case TYPES.MSG_TEXT:
    case TYPES.MSG_CUSTOM:
    case TYPES.MSG_FILE:
      return payload;
    case TYPES.MSG_GRP_TIP:
      // The operator stands in the list when the tip has no `userIDList`; a list of its own comes
      // later in the spread and wins.
      return { userIDList: [payload.operatorID], ...payload };
    case TYPES.MSG_GRP_SYS_NOTICE:
      // The service's own notices have no such text.
      return payload.userDefinedField === undefined ? undefined : payload;
    default:
      return undefined;
  }
}
