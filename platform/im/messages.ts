/*
 * Builds new messages from a sender's profile and converts them to and from their wire form. The
 * wire form leaves out `elements`, which merely repeats type and payload, and `fromWire` rebuilds
 * it on arrival.
 */
import { messageTime } from '@common/message-id';
import type { ElementType, ImMessage, ImProfile, MessageOf, Payloads } from './contract';
import type { WireMessage } from './wire';

const IDENTITY_LENGTH = 16;
const IDENTITY_SIGNS = 'abcdefghijklmnopqrstuvwxyz0123456789';

/** Three parts joined by "-", as the contract says; the random third one identifies the message. */
function newMessageId(userId: string): string {
  const random = crypto.getRandomValues(new Uint32Array(IDENTITY_LENGTH));
  // Each random number picks one of 36 signs by its remainder: 37 % 36 = 1 gives "b". Sixteen
  // picks form the identity.
  const identity = Array.from(random, (value) => IDENTITY_SIGNS[value % IDENTITY_SIGNS.length]).join('');
  return `${userId}-${messageTime()}-${identity}`;
}

/**
 * Payload and element content are one shared object, so a later change, such as a file's URL,
 * appears in both. The time is the local clock in whole seconds until sending replaces it.
 */
export function createMessage<Type extends ElementType>(
  type: Type,
  sender: ImProfile,
  target: Pick<MessageOf<Type>, 'to' | 'conversationType'> & Partial<Pick<MessageOf<Type>, 'priority'>>,
  payload: Payloads[Type],
): MessageOf<Type> {
  return {
    ID: newMessageId(sender.userID),
    from: sender.userID,
    to: target.to,
    nick: sender.nick,
    avatar: sender.avatar,
    conversationType: target.conversationType,
    priority: target.priority ?? 'MSG_PRIORITY_NORMAL',
    time: Math.floor(Date.now() / 1000),
    type,
    payload,
    elements: [{ type, content: payload }],
  };
}

export function toWire({ elements: _elements, ...message }: ImMessage): WireMessage {
  return message as WireMessage;
}

export function fromWire(message: WireMessage): ImMessage {
  return { ...message, elements: [{ type: message.type, content: message.payload }] } as ImMessage;
}
