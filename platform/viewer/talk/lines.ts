import { ChatKind, type LiveChatRecord } from '@common/live-messages';
import { parsedJson } from '@common/parsed-json';
import { isPlainPicture } from '@common/plain-pictures';
import { noticeFor } from '@foundation/language/system-notices';
import { isEnglish } from '../texts';
import type { KeptRecord } from '../wire';

/** One message as the page shows it, whether it has just come or was kept. */
interface Line {
  id: string;
  kind: number;
  author: string;
  name: string;
  avatar: string;
  isTeacher: boolean;
  isQuestion: boolean;
  text: string;
  /** Compressed and full picture. */
  picture?: { small: string; full: string };
  /** Fields of cards. */
  more: Record<string, unknown>;
  quote?: { name: string; text: string };
}

export type TalkLine = Line & { state?: 'sending' | 'failed' };
/** This viewer's messages that haven't arrived yet. */
export type Unsent = Map<string, { line: TalkLine; record: LiveChatRecord }>;

const WRITTEN_KINDS: readonly number[] = [ChatKind.text, ChatKind.tip, ChatKind.position];

const asText = (value: unknown) => (typeof value === 'string' ? value : '');
/** Others send any value, and some can't even be written as text. */
export const plainText = (value: unknown) => (typeof value === 'number' ? String(value) : asText(value));
const asRecord = (value: unknown) =>
  (typeof value === 'object' && value !== null ? value : {}) as Record<string, any>;

function pictureOf(content: unknown, isTeacher: boolean): Line['picture'] {
  const list = parsedJson(content);
  if (!Array.isArray(list)) return undefined;
  const [small = '', full = small] = list.map((entry) => asText(asRecord(entry).DownUrl));
  const mayBeShown = (url: string) => (isTeacher ? /^https?:/.test(url) : isPlainPicture(url));
  return [small, full].every(mayBeShown) ? { small, full } : undefined;
}

/** Undefined for what viewers don't see. */
export function lineOf(record: Partial<LiveChatRecord & KeptRecord>): Line | undefined {
  const { content_type } = record;
  const id = plainText(record.comment_id);
  const quotedName = asText(record.src_nick_name);
  if (!id || typeof content_type !== 'number' || record.is_show === 0) return undefined;
  const content = record.msg_content || record.org_msg_content;
  const isTeacher = record.user_type === 1;
  const written = WRITTEN_KINDS.includes(content_type) ? asText(content) : '';
  const quoted = asText(record.src_msg_content) || asText(record.org_src_msg_content);
  const more = { ...asRecord(parsedJson(record.org_msg_content ?? content)), ...asRecord(record.more_info) };
  return {
    id,
    kind: content_type,
    author: asText(record.user_id),
    name: asText(record.wx_nickname),
    avatar: asText(record.wx_avatar),
    isTeacher,
    isQuestion: record.type === 1 || record.type === 2,
    text: isTeacher ? noticeFor(isEnglish ? 'en' : 'zh', written) : written,
    picture: content_type === ChatKind.picture ? pictureOf(content, isTeacher) : undefined,
    more,
    quote: quotedName ? { name: quotedName, text: quoted.includes('DownUrl') ? '' : quoted } : undefined,
  };
}

/**
 * The newest kept lines among those that stand here; what came in meanwhile stays behind them. `heard` before a
 * break: only this can have been taken back since, and more may have been missed than is kept here, unless it
 * `isAll` that the server has.
 */
export function withKept(
  lines: readonly TalkLine[],
  kept: readonly TalkLine[],
  heard: ReadonlySet<string>,
  isComplete: boolean,
  isAll = false,
): TalkLine[] {
  const ids = new Set(kept.map(({ id }) => id));
  const known = lines.findIndex(({ id }) => ids.has(id));
  const start = known >= 0 ? known : lines.findLastIndex(({ id }) => heard.has(id)) + 1;
  const isGone = ({ id, state }: TalkLine) => isComplete && heard.has(id) && !ids.has(id) && !state;
  const before = lines.slice(0, start).filter((line) => !(isAll && isGone(line)));
  const merged = [...before, ...lines.slice(start).filter((line) => !isGone(line))];
  // Lines that the server does not keep stay in their places.
  let place = before.length - 1;
  for (const line of kept) {
    const own = merged.findIndex(({ id }) => id === line.id);
    if (own >= 0) merged[(place = own)] = line;
    else merged.splice(++place, 0, line);
  }
  return merged;
}
