import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import { parsedJson } from '@common/parsed-json';
import { hasOnlyPlainPictures } from '@common/plain-pictures';
import type { WireMessage } from '../../../im/wire';
import type { ChatRow } from '../../world/room-model';
import type { World } from '../../world/world';
import { classMember, studentOf } from './class-members';

/** Kinds of messages that the discussion shows: a text, and one with pictures or a quote. */
const CHAT_KINDS: number[] = [Kinds.TEXT_MSG, Kinds.AT_REPLY_MSG];

type Signed = Record<'nick' | 'avatar', string>;

/** Data of a rich message, as far as the server looks into them. */
export interface RichText {
  content?: unknown;
  /** Texts and pictures: a list in JSON. */
  allContent?: unknown;
  srcId?: unknown;
  srcContent?: unknown;
  srcUserName?: unknown;
  srcUserId?: unknown;
}

/** A message's id is the same everywhere in its last part. */
const identityOf = (id: string) => id.split('-')[2] ?? id;

/** Ids come from the senders: only with its author one names a message. */
export const quotedIn = (chat: readonly ChatRow[], id: string, author: string): ChatRow | undefined =>
  chat.find((row) => !row.revoked && row.member_id === author && identityOf(row.id) === identityOf(id));

/** A member's message in the discussion; undefined for all others. */
export function saidIn({ type, payload }: WireMessage): RichText | undefined {
  if (type === 'TIMTextElem') return { content: payload.text };
  const isRich = type === 'TIMCustomElem' && Number(payload.description) === Kinds.AT_REPLY_MSG;
  return isRich ? (parsedJson<RichText>(payload.data) ?? undefined) : undefined;
}

/** The sender's name and picture in the members' list; undefined when he is muted and this is chat. */
function signature(world: World, userId: string, kind: number): Partial<Signed> | undefined {
  if (CHAT_KINDS.includes(kind) && studentOf(world, userId)?.member.is_forbid_words) return undefined;
  const member = classMember(world, userId)?.member;
  return member ? { nick: member.user_name, avatar: member.avatar } : {};
}

/** A quote says what the quoted message says; students quote nothing that the class's history doesn't know. */
function withTrueQuote(world: World, userId: string, data: string): string {
  const { srcId, srcContent: _said, srcUserName: _by, srcUserId, ...own } = parsedJson<RichText>(data) ?? {};
  const chat = classMember(world, userId)?.room.chat ?? [];
  const quoted = srcId ? quotedIn(chat, String(srcId), String(srcUserId)) : undefined;
  if (!quoted) return studentOf(world, userId) ? JSON.stringify(own) : data;
  return JSON.stringify({ ...own, srcId, srcUserId, srcUserName: quoted.nick, srcContent: quoted.content });
}

/** Data of a student's message, or its file: what the discussion shows, or a drawing on its way to the boards. */
export function mayBeShown(world: World, userId: string, data: unknown): boolean {
  if (!studentOf(world, userId)) return true;
  // Some clients write it as text within text.
  const record = parsedJson(parsedJson(data)) as {
    allContent?: unknown;
    value?: { actions?: unknown };
  } | null;
  return hasOnlyPlainPictures(record?.allContent) && hasOnlyPlainPictures(record?.value?.actions);
}

const isStranger = (world: World, { conversationType, from, to }: WireMessage): boolean =>
  conversationType === 'CONV_C2C' && classMember(world, from)?.room !== classMember(world, to)?.room;

/** A class's message as the others get it; undefined: not at all. */
export function classMessage(world: World, message: WireMessage): WireMessage | undefined {
  const { type, payload, from } = message;
  if (isStranger(world, message)) return undefined;
  if (type === 'TIMCustomElem' && !mayBeShown(world, from, payload.data)) return undefined;
  const kind =
    type === 'TIMCustomElem' ? Number(payload.description) : type === 'TIMTextElem' ? Kinds.TEXT_MSG : NaN;
  const signed = signature(world, from, kind);
  if (!signed) return undefined;
  if (type !== 'TIMCustomElem' || kind !== Kinds.AT_REPLY_MSG) return { ...message, ...signed };
  return { ...message, ...signed, payload: { ...payload, data: withTrueQuote(world, from, payload.data) } };
}

/** The same for the copy on the gateway. */
export function classRecord(
  world: World,
  userId: string,
  record: Record<string, any>,
): Record<string, unknown> | undefined {
  if (!mayBeShown(world, userId, record.payload?.data)) return undefined;
  const kind = Number(record.type);
  const signed = signature(world, userId, kind);
  if (!signed || !CHAT_KINDS.includes(kind)) return signed && { ...record, ...signed };
  // A quote beside the data would be taken for one of the message itself.
  const { data: _data, srcId: _id, srcContent: _said, srcUserName: _by, srcUserId: _author, ...own } = record;
  if (kind === Kinds.TEXT_MSG) return { ...own, ...signed };
  const data = withTrueQuote(world, userId, String(record.payload?.data));
  return { ...own, ...signed, payload: { ...record.payload, data } };
}
