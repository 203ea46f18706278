import type { ClassMessageKind, ClassMessages } from '@classroom/constants/class-messages';
import {
  ChatMessageStates,
  ImCustomMsgKinds as Kinds,
  MAXIMUM_SENDS,
  type ChatMessageState,
} from '@common/class-message-kinds';
import { realIdOf } from '@common/message-id';
import type { ImMessage } from '@platform/im/contract';

interface MessageBase {
  id: string;
  /** The part of the id that is the same at every client. */
  realId: string;
  userId: string;
  /** The room's group, or one member. */
  toId: string;
  nick: string;
  avatar: string;
  state: ChatMessageState;
  /** Failed attempts so far. */
  sendConut: number;
  maxSendCount: number;
  needResend: boolean;
  isSystemMessage: boolean;
  isRevoked: boolean;
}

export interface TextMessage extends MessageBase {
  type: typeof Kinds.TEXT_MSG;
  content: string;
}

/** A message of one kind with what it carries. */
export type CustomMessage<Kind extends ClassMessageKind = ClassMessageKind> = {
  [One in Kind]: MessageBase & { type: One; data: ClassMessages[One] };
}[Kind];

/** On its way, as the gateway carries it: the data are JSON text inside the payload. */
export type WireRecord = MessageBase & {
  type: number;
  content?: string;
  payload?: { data: string; description: string; extension: string };
};

/** A message of this client: the copy that others get, and the IM service's own object. */
export interface OutgoingMessage {
  qvMsg: WireRecord;
  txMsg: ImMessage;
  state: ChatMessageState;
  sendConut: number;
  /** To one member alone: such a message stays off the gateway, which tells everybody. */
  isPrivate: boolean;
  /** The message was made without IM, which can't take it later. */
  isGatewayOnly: boolean;
}

/** Extension of the class's own messages at the IM service. */
export const SYSTEM_MESSAGE = 'custom-system-message';

export function toWireRecord(message: ImMessage, type: number): WireRecord {
  const isText = type === Kinds.TEXT_MSG;
  const { payload } = message;
  return {
    id: message.ID,
    realId: realIdOf(message.ID),
    userId: message.from,
    toId: message.to,
    nick: message.nick,
    avatar: message.avatar,
    state: ChatMessageStates.INITIAL,
    sendConut: 0,
    maxSendCount: MAXIMUM_SENDS,
    // A hand that goes up late would only confuse.
    needResend: type !== Kinds.RAISE_HAND_MSG,
    isSystemMessage: !isText,
    isRevoked: false,
    type,
    ...(isText
      ? { content: 'text' in payload ? payload.text : '' }
      : { payload: { ...(payload as NonNullable<WireRecord['payload']>) } }),
  };
}

/** Undefined for data that are no JSON text of a record. */
export function parseData(record: WireRecord): Record<string, unknown> | undefined {
  try {
    const data: unknown = JSON.parse(record.payload?.data ?? '');
    return typeof data === 'object' && data !== null ? (data as Record<string, unknown>) : undefined;
  } catch {
    return undefined;
  }
}

/** The record as listeners get it. */
export function withData(record: WireRecord, data: unknown): CustomMessage {
  const { payload: _payload, ...fields } = record;
  return { ...fields, data } as CustomMessage;
}
