import { ChatKind, RED_PACKET_NOTICES } from '@common/live-messages';
import { parsedJson } from '@common/parsed-json';
import { isPlainPicture } from '@common/plain-pictures';
import { talkText } from '@foundation/chat';
import { formatDate } from '@foundation/utilities/time';
import { asFields, numberIn, textIn, webAddress, type Fields } from '../../received';
import { isOwn, useRoomModule } from '../../store';

export { numberIn, textIn, webAddress, type Fields };

/** Compressed, and as it was sent. */
export interface Picture {
  small: string;
  full: string;
}

export interface Quote {
  id: string;
  author: string;
  name: string;
  avatar: string;
  text: string;
  picture?: Picture;
  isQuestion: boolean;
}

/**
 * A message as the live shows it, whether it has just come or was kept. All of it has been checked. Of the
 * thousands in a chat only those in view are watched: `useChatStore().find` gives one whose changes are seen.
 */
export interface ChatRow {
  id: string;
  /** One of `ChatKind`. */
  kind: number;
  author: string;
  isOwn: boolean;
  isTeacher: boolean;
  name: string;
  avatar: string;
  title: string;
  /** As it is shown, and in milliseconds. */
  time: string;
  sentAt: number;
  /** 0 plain, 1 question, 2 answered question. */
  type: number;
  isShown: boolean;
  text: string;
  picture?: Picture;
  /** Of cards. */
  more: Fields;
  quote?: Quote;
  /** Has come while the list was there: history pages never bring it twice. */
  isLive: boolean;
  state?: 'sending' | 'failed';
  /** Words for which the server has kept it back. */
  blockedWords: string;
  isReserved: boolean;
}

/** Lines between the messages. They belong to nobody, and no filter takes them away. */
export const NOTICE_KINDS: readonly number[] = [
  ChatKind.tip,
  ChatKind.reward,
  ChatKind.voteEnded,
  ChatKind.questionnaireEnded,
  ChatKind.lottery,
  ...RED_PACKET_NOTICES,
];

const PLAIN_KINDS: readonly number[] = [ChatKind.text, ChatKind.tip, ChatKind.position];
const QUESTION_TYPES = [1, 2];
const FORM_FIELDS = ['form_id', 'form_title', 'form_option', 'form_desc', 'winner_name'];

function pictureIn(content: unknown): Picture | undefined {
  const list = parsedJson(content);
  if (!Array.isArray(list)) return undefined;
  const [first, second] = list.map((entry) => webAddress(asFields(entry).DownUrl));
  const full = second || first;
  return full ? { small: first || full, full } : undefined;
}

const isHarmless = ({ small, full }: Picture) => isPlainPicture(small) && isPlainPicture(full);

const isPictureText = (text: string) => text.startsWith('[') && text.includes('DownUrl');

function quoteIn(record: Fields): Quote | undefined {
  if (!textIn(record, 'src_user_id')) return undefined;
  const content = record.src_msg_content || record.org_src_msg_content;
  const text = typeof content === 'string' ? content : '';
  const picture = typeof content === 'object' || isPictureText(text) ? pictureIn(content) : undefined;
  return {
    id: textIn(record, 'src_comment_id'),
    author: textIn(record, 'src_user_id'),
    avatar: webAddress(record.src_wx_avatar),
    name: textIn(record, 'src_nick_name') || textIn(record, 'src_wx_nickname'),
    text: picture ? '' : text,
    picture,
    isQuestion: QUESTION_TYPES.includes(numberIn(record, 'src_type')),
  };
}

/** Today's messages bear the time alone. */
function shortTime(createdAt: string): string {
  const [, date, time] = /^\d{4}-(\d\d-\d\d) (\d\d:\d\d)/.exec(createdAt) ?? [];
  if (!date) return createdAt || formatDate('hh:mm');
  return date === formatDate('MM-dd') ? time! : `${date} ${time}`;
}

/** Undefined for what is no message. */
export function rowOf(given: object, isLive: boolean): ChatRow | undefined {
  const record = given as Fields;
  const id = textIn(record, 'comment_id');
  const kind = Number(textIn(record, 'content_type') || Number.NaN);
  if (!id || !Number.isInteger(kind)) return undefined;
  const author = textIn(record, 'user_id') || textIn(record, 'send_user_id');
  const content = record.msg_content || record.org_msg_content;
  const createdAt = textIn(record, 'created_at');
  const isPlain = PLAIN_KINDS.includes(kind);
  const form = Object.fromEntries(
    FORM_FIELDS.flatMap((name) => (name in record ? [[name, record[name]]] : [])),
  );
  const picture = kind === ChatKind.picture ? (pictureIn(record.more_info) ?? pictureIn(content)) : undefined;
  const isTeacher = numberIn(record, 'user_type') !== 0;
  return {
    id,
    kind,
    author,
    isOwn: isOwn(author),
    isTeacher,
    name: textIn(record, 'wx_nickname'),
    avatar: webAddress(record.wx_avatar),
    title: textIn(record, 'user_title'),
    time: shortTime(createdAt),
    sentAt: Date.parse(createdAt.replace(' ', 'T')) || Date.now(),
    type: numberIn(record, 'type'),
    isShown: numberIn(record, 'is_show') !== 0 || record.is_show === true,
    text: isPlain ? textIn(record, 'msg_content') || textIn(record, 'org_msg_content') : '',
    picture: isTeacher || isOwn(author) || (picture && isHarmless(picture)) ? picture : undefined,
    more: isPlain
      ? {}
      : { ...form, ...asFields(parsedJson(content)), ...asFields(parsedJson(record.more_info)) },
    quote: quoteIn(record),
    isLive,
    blockedWords: textIn(record, 'sensitive_word'),
    isReserved: false,
  };
}

/**
 * The text of a quote, from the quoted message itself where it is among the `rows`: clients of viewers can claim
 * anything. An answer to an answer bears the id of the message that began it.
 */
export function trueQuote(quote: Quote, rows: readonly ChatRow[]): Quote {
  const first = rows.find(({ id }) => id === quote.id);
  if (!first) {
    const mayBeShown = !quote.picture || isHarmless(quote.picture);
    return mayBeShown ? quote : { ...quote, picture: undefined, text: talkText('notShown') };
  }
  const isQuoted = (row: ChatRow) =>
    row.name === quote.name && row.text === quote.text && row.picture?.full === quote.picture?.full;
  const answers = rows.filter((row) => row.quote?.id === quote.id);
  const { author, name, avatar, text, picture } = [first, ...answers].find(isQuoted) ?? first;
  return { ...quote, author, name, avatar, text, picture };
}

/** The own message has come back: it was sent. */
export function settle(known: ChatRow, { picture, more }: ChatRow): void {
  known.state = undefined;
  // The picture that is shown already stays: the stored one would have to be loaded first.
  if (known.picture && picture) known.picture = { small: known.picture.small, full: picture.full };
  // A voice from the teacher's phone is told of before its file is there.
  if (known.kind === ChatKind.voice) known.more = more;
}

/** Only the teaching side answers: a viewer's client can quote a question, too. */
export const isAnswer = ({ quote, isTeacher }: ChatRow) => isTeacher && Boolean(quote?.isQuestion);
const FORM_KINDS: readonly number[] = [
  ChatKind.vote,
  ChatKind.voteEnded,
  ChatKind.questionnaire,
  ChatKind.questionnaireEnded,
];

/** Forms that can't be read are not, nor are rewards where the shop keeps them from this user. */
export function isDrawn({ kind, more, isOwn }: ChatRow): boolean {
  if (FORM_KINDS.includes(kind)) return Boolean(textIn(more, 'form_id'));
  const { is_show_reward, user_type } = useRoomModule().roomInfo;
  const isSecret = is_show_reward === 1 && user_type === 0;
  return kind !== ChatKind.reward || isOwn || !isSecret;
}
export const isQuestion = ({ type }: Pick<ChatRow, 'type'>) => QUESTION_TYPES.includes(type);
