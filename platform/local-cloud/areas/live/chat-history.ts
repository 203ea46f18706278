import type { Fields, FieldValue } from '../../contract';
import { timeText } from '../../world/clock';
import type { Person } from '../../world/model';
import type { ChatRecord, Studio } from '../../world/studio-model';
import { numberOf, textOf, type Caller } from './studios';

const MOST_RECORDS = 5000;
const MOST_TAKEN_BACK = 100;
/** `user_type` */
const VIEWER = 0;

/** Forms carry text only; converts the numbers of cards back. */
function withNumbers(value: FieldValue, name = ''): unknown {
  if (Array.isArray(value)) return value.map((entry) => withNumbers(entry, name));
  if (typeof value === 'object') {
    return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, withNumbers(entry, key)]));
  }
  const isNumber = /^-?(0|[1-9]\d{0,14})(\.\d+)?$/.test(value) && !/id$/i.test(name);
  return isNumber ? Number(value) : value;
}

/** Pictures arrive as a list, which the page reads back as JSON text. */
const contentText = (value: FieldValue | undefined): string =>
  typeof value === 'object' ? JSON.stringify(value) : (value ?? '');

export const isAnswer = ({ src_type }: ChatRecord) => src_type === 1 || src_type === 2;

/** A flood pushes out only itself: the oldest of the viewer who has said most goes, his questions last. */
function dropOne(chat: ChatRecord[]): void {
  const counts = new Map<string, number>();
  for (const { user_id, user_type } of chat)
    if (user_type === VIEWER) counts.set(user_id, (counts.get(user_id) ?? 0) + 1);
  const [most] = [...counts].reduce((one, other) => (other[1] > one[1] ? other : one), ['', 0]);
  const isHis = ({ user_id, user_type }: ChatRecord) => user_type === VIEWER && user_id === most;
  const plain = chat.findIndex((record) => isHis(record) && !record.type);
  chat.splice(Math.max(0, plain < 0 ? chat.findIndex(isHis) : plain), 1);
}

/** Removes a message from the history, so that members who enter later don't get it either. */
export function takeBack(studio: Studio, id: string): ChatRecord | undefined {
  studio.taken_back = [...(studio.taken_back ?? []), id].slice(-MOST_TAKEN_BACK);
  const record = studio.chat.find(({ comment_id }) => comment_id === id);
  studio.chat = studio.chat.filter((one) => one !== record);
  return record;
}

/** Keeps a message once: its author saves it as well, perhaps after it was taken back. */
export function addRecord({ studio }: Pick<Caller, 'studio'>, record: ChatRecord): void {
  if (studio.taken_back?.includes(record.comment_id)) return;
  if (studio.chat.some(({ comment_id }) => comment_id === record.comment_id)) return;
  if (isAnswer(record)) {
    const question = studio.chat.find(({ comment_id }) => comment_id === record.src_comment_id);
    if (question) question.type = 2;
  }
  studio.chat.push(record);
  if (studio.chat.length > MOST_RECORDS) dropOne(studio.chat);
}

/** A teacher's message, saved by his client or passed on by the group. */
export function teacherRecord(fields: Fields, person: Person, now: number): ChatRecord {
  const { src_comment_id } = fields;
  return {
    comment_id: textOf(fields.comment_id),
    content_type: numberOf(fields.content_type),
    user_id: person.real_user_id,
    user_type: 1,
    wx_avatar: person.headimgurl,
    wx_nickname: person.nickname,
    user_title: '讲师',
    created_at: timeText(now),
    org_msg_content: contentText(fields.msg_content),
    more_info: typeof fields.more_info === 'object' ? withNumbers(fields.more_info) : '',
    type: numberOf(fields.type),
    is_show: fields.msg_state === '1' ? 0 : 1,
    show_type: numberOf(fields.show_type),
    ...(src_comment_id
      ? {
          src_comment_id: textOf(src_comment_id),
          src_user_id: textOf(fields.src_user_id),
          src_nick_name: textOf(fields.src_nick_name),
          org_src_msg_content: contentText(fields.src_msg_content),
          src_content_type: numberOf(fields.src_content_type),
          src_type: numberOf(fields.src_type),
        }
      : {}),
  };
}
