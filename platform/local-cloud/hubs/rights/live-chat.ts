import { ChatKind, VIEWER_KINDS } from '@common/live-messages';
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

const ADDRESS_KINDS: readonly unknown[] = [ChatKind.picture, ChatKind.voice];
/** What is shown as words, live or out of the history; addresses would lead nowhere without their end. */
const shortened = (record: ChatRecord): ChatRecord =>
  Object.fromEntries(
    ['msg_content', 'org_msg_content'].flatMap((name) => {
      const text = record[name];
      const isWritten = typeof text === 'string' && !ADDRESS_KINDS.includes(Number(record.content_type));
      return isWritten ? [[name, text.slice(0, LONGEST_TEXT)]] : [];
    }),
  );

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
  const { switches, muted, chat } = live.studio ?? {};
  const { comment_id = '', content_type } = record;
  if (switches?.forbid_talk || muted?.includes(userId)) return undefined;
  if (!VIEWER_KINDS.includes(Number(content_type)) || JSON.stringify(record).length > LONGEST_VIEWER_RECORD)
    return undefined;
  if (comment_id !== '' && !isMessageId(comment_id)) return undefined;
  if (chat?.some((said) => said.comment_id === comment_id && said.user_id !== userId)) return undefined;
  return {
    ...withTrueQuote(chat ?? [], record),
    ...shortened(record),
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
