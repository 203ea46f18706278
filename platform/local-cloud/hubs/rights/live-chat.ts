import { ChatKind, VIEWER_KINDS } from '@common/live-messages';
import { hasOnlyPlainPictures } from '@common/plain-pictures';
import { decodeTextRecord } from '@common/text-record';
import type { WireMessage } from '../../../im/wire';
import { LONGEST_TEXT } from '../../../viewer/wire';
import type { Rates } from '../../rates';
import type { Live } from '../../world/model';
import type { World } from '../../world/world';
import { withTrueQuote } from './live-quotes';
import { liveAt, teachesIn } from './may-enter';

type ChatRecord = Record<string, unknown>;

/** With the addresses of a picture and a quoted message. */
const LONGEST_VIEWER_RECORD = 10_000;

/** Of a viewer's message; bubbles needn't have one. Teachers take messages back by it. */
export const isMessageId = (value: unknown): value is string =>
  typeof value === 'string' && /^\w{1,64}$/.test(value);

/** The history keeps thousands of them, three for each picture. */
const LONGEST_ADDRESS = 500;

const ADDRESS_KINDS: readonly unknown[] = [ChatKind.picture, ChatKind.voice];

/** Text, or the three addresses of a picture, as the history has them; undefined for anything else. */
export function contentOf({ content_type, msg_content }: ChatRecord): string | undefined {
  if (content_type === ChatKind.text && typeof msg_content === 'string') return msg_content;
  if (content_type !== ChatKind.picture || !Array.isArray(msg_content)) return undefined;
  const addresses = msg_content.map((entry) => entry?.DownUrl);
  const isAddress = (url: unknown) =>
    typeof url === 'string' && url.length <= LONGEST_ADDRESS && /^https?:/.test(url);
  if (addresses.length !== 3 || !addresses.every(isAddress)) return undefined;
  return JSON.stringify(addresses.map((DownUrl) => ({ DownUrl })));
}

/** Clients differ in where they look for the content: what viewers read, teachers read as well. */
function openToAll({ org_msg_content, ...record }: ChatRecord): ChatRecord {
  const kind = Number(record.content_type);
  const content = record.msg_content || org_msg_content;
  // Addresses would lead nowhere without their end.
  const isWritten = typeof content === 'string' && !ADDRESS_KINDS.includes(kind);
  return {
    ...record,
    msg_content: isWritten ? content.slice(0, LONGEST_TEXT) : content,
    more_info: kind === ChatKind.picture ? '' : record.more_info,
    is_show: 1,
  };
}

const isSystemRecord = (record: ChatRecord) => 'system_type' in record || 'system_action' in record;

/** Clients obey system records: viewers only take back what they have written themselves. */
function recall(
  live: Live,
  userId: string,
  { system_action, comment_id }: ChatRecord,
): ChatRecord | undefined {
  const isOwn = live.studio?.chat.some((said) => said.comment_id === comment_id && said.user_id === userId);
  if (system_action !== 'deleteMineMsg' || !isOwn) return undefined;
  return { system_type: 0, system_action, comment_id, user_id: userId };
}

/** A person who has signed in while watching another live isn't among this one's viewers. */
function signatureOf(world: World, live: Live, userId: string) {
  const viewer = live.studio?.viewers[userId];
  if (viewer) return { wx_nickname: viewer.nickname, wx_avatar: viewer.avatar };
  const person = Object.values(world.data.people).find(({ real_user_id }) => real_user_id === userId);
  return { wx_nickname: person?.nickname ?? '', wx_avatar: person?.headimgurl ?? '' };
}

/** Viewers have the own name, no teacher's marks, and messages of their own. */
function viewerRecord(world: World, live: Live, userId: string, record: ChatRecord): ChatRecord | undefined {
  const { switches, muted, taken_back, chat = [] } = live.studio ?? {};
  const { comment_id = '', content_type } = record;
  if (switches?.forbid_talk || muted?.includes(userId)) return undefined;
  if (!VIEWER_KINDS.includes(Number(content_type)) || JSON.stringify(record).length > LONGEST_VIEWER_RECORD)
    return undefined;
  if (comment_id !== '' && !isMessageId(comment_id)) return undefined;
  const said = openToAll(withTrueQuote(chat, record));
  // In texts as well: clients take a quoted one for the pictures whose addresses it holds.
  if (!hasOnlyPlainPictures(said.msg_content)) return undefined;
  // Whoever has a message already passes over another one under its id.
  const known = chat.find((one) => one.comment_id === comment_id);
  if (known && (known.user_id !== userId || known.org_msg_content !== contentOf(said))) return undefined;
  if (taken_back?.includes(String(comment_id))) return undefined;
  return {
    ...said,
    user_id: userId,
    user_type: 0,
    user_title: '',
    // Clients show these as they stand: the time, and words for which a message was held back.
    created_at: '',
    sensitive_word: '',
    ...signatureOf(world, live, userId),
  };
}

/** The live in which this member is a viewer. */
export function watchedLive(world: World, groupId: string, userId: string): Live | undefined {
  const live = liveAt(world, groupId);
  return live && !teachesIn(world, live, userId) ? live : undefined;
}

/** A live's chat record as the others get it; undefined: not at all. */
export function liveRecord(
  world: World,
  groupId: string,
  userId: string,
  record: ChatRecord,
): ChatRecord | undefined {
  const live = watchedLive(world, groupId, userId);
  if (!live) return record;
  return isSystemRecord(record) ? recall(live, userId, record) : viewerRecord(world, live, userId, record);
}

/** Whether a viewer may say something more just now. */
export const mayTalk = (rates: Rates, { alive_id }: Live, userId: string): boolean =>
  rates.take('message', userId) && (rates.take('talk', alive_id) || rates.take('rareWord', userId));

/** The same for a message in the viewers' group: viewers send chat records alone, and nobody writes to one member. */
export function liveMessage(world: World, message: WireMessage): WireMessage | undefined {
  if (message.conversationType !== 'CONV_GROUP') return undefined;
  if (!watchedLive(world, message.to, message.from)) return message;
  const record = message.type === 'TIMTextElem' && decodeTextRecord(message.payload.text);
  const checked = record && liveRecord(world, message.to, message.from, record);
  return checked ? ({ ...message, payload: { text: JSON.stringify(checked) } } as WireMessage) : undefined;
}
