import { ChatMessageStates, ImCustomMsgKinds as Kinds, MAXIMUM_SENDS } from '@common/class-message-kinds';
import { realIdOf } from '@common/message-id';
import type { WireMessage } from '../../im/wire';
import { serverMessage } from './im/messages';

/** Messages of a class travel by IM and by the gateway; a member who has lost one gets the other's copy. */

/** Board records have another one, and never leave IM. */
const EXTENSION = 'custom-system-message';

const asText = (value: unknown) => (typeof value === 'string' ? value : '');

/** The gateway's record as an IM message. */
export function copyForGroup(groupId: string, record: Record<string, any>): WireMessage {
  const { id, userId, nick, avatar, type, content, payload } = record;
  const message =
    Number(type) === Kinds.TEXT_MSG
      ? serverMessage('TIMTextElem', groupId, { text: asText(content) }, userId)
      : serverMessage(
          'TIMCustomElem',
          groupId,
          { data: asText(payload?.data), description: String(type), extension: EXTENSION },
          userId,
        );
  return { ...message, ID: asText(id), nick: asText(nick), avatar: asText(avatar) };
}

/** An IM message as the gateway's record; undefined for what isn't said by members. */
export function copyForGateway({ ID: id, from, to, nick, avatar, ...message }: WireMessage) {
  const isText = message.type === 'TIMTextElem';
  const isOrder = message.type === 'TIMCustomElem' && message.payload.extension === EXTENSION;
  if (!isText && !isOrder) return undefined;
  const type = message.type === 'TIMCustomElem' ? Number(message.payload.description) : Kinds.TEXT_MSG;
  return {
    ...{ id, realId: realIdOf(id), userId: from, toId: to, nick, avatar, type },
    ...{ state: ChatMessageStates.INITIAL, sendConut: 0, maxSendCount: MAXIMUM_SENDS, isRevoked: false },
    needResend: type !== Kinds.RAISE_HAND_MSG,
    isSystemMessage: !isText,
    ...(message.type === 'TIMTextElem' ? { content: message.payload.text } : { payload: message.payload }),
  };
}
