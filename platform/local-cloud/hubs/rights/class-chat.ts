import type { WireMessage } from '../../../im/wire';
import type { World } from '../../world/world';
import { classMember, studentOf } from './class-members';

/** Kinds of messages that the discussion shows: a text, and one with pictures or a quote. */
const CHAT_KINDS = [1, 27];

type Signed = Record<'nick' | 'avatar', string>;

/** The sender's name and picture in the members' list; undefined when he is muted and this is chat. */
function signature(world: World, userId: string, kind: number): Partial<Signed> | undefined {
  if (CHAT_KINDS.includes(kind) && studentOf(world, userId)?.member.is_forbid_words) return undefined;
  const member = classMember(world, userId)?.member;
  return member ? { nick: member.user_name, avatar: member.avatar } : {};
}

/** A class's message as the others get it; undefined: not at all. */
export function classMessage(world: World, message: WireMessage): WireMessage | undefined {
  const { type, payload, from } = message;
  const kind = type === 'TIMCustomElem' ? Number(payload.description) : type === 'TIMTextElem' ? 1 : NaN;
  const signed = signature(world, from, kind);
  return signed && { ...message, ...signed };
}

/** The same for the copy on the gateway. */
export function classRecord<Content extends Record<string, unknown>>(
  world: World,
  userId: string,
  record: Content,
): Content | undefined {
  const signed = signature(world, userId, Number(record.type));
  return signed && { ...record, ...signed };
}
