import TencentCloudChat, { type Message } from '@tencentcloud/chat';
import type { ConversationType, ImMessage, MessagePriority } from '../contract';

const { TYPES } = TencentCloudChat;

export const CONVERSATIONS: Record<ConversationType, TencentCloudChat.TYPES> = {
  CONV_GROUP: TYPES.CONV_GROUP,
  CONV_C2C: TYPES.CONV_C2C,
};
export const PRIORITIES: Record<MessagePriority, TencentCloudChat.TYPES> = {
  MSG_PRIORITY_HIGH: TYPES.MSG_PRIORITY_HIGH,
  MSG_PRIORITY_NORMAL: TYPES.MSG_PRIORITY_NORMAL,
};

/** Undefined for kinds that rooms don't know. */
export function fromSdk(message: Message): ImMessage | undefined {
  const payload = payloadOf(message);
  if (!payload) return undefined;
  const { ID, from, to, nick, avatar, time, type, conversationType, priority } = message;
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
      // The very object that the SDK will send, so that changes until then are sent, too.
      return payload;
    case TYPES.MSG_GRP_TIP:
      return { userIDList: [payload.operatorID], ...payload };
    case TYPES.MSG_GRP_SYS_NOTICE:
      // The service's own notices have no such text.
      return payload.userDefinedField === undefined ? undefined : payload;
    default:
      return undefined;
  }
}
