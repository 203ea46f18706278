import { Refusal, type Fields, type FieldValue, type Routes } from '../../contract';
import { timeText } from '../../world/clock';
import type { Person } from '../../world/model';
import type { ChatRecord, Studio } from '../../world/studio-model';
import type { World } from '../../world/world';
import { noRight } from '../support/refusals';
import { sensitiveWordsIn } from '../support/sensitive-words';
import { numberOf, textOf, type Caller, type Studios } from './studios';

const MOST_RECORDS = 5000;
const MOST_TAKEN_BACK = 100;
/** `user_type` */
const VIEWER = 0;
const HOME = '_alive/client';
/** Off, on. Clients tell of these changes, too; one that breaks off after its request can't. */
const SWITCH_ACTIONS = {
  show_on_wall: ['cancelOnWall', 'showOnWall'],
  can_record: ['cancelCanRecord', 'showCanRecord'],
  forbid_talk: ['cancelAllForbid', 'forbidTalk'],
} as const;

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

/** Once: its author saves it as well, perhaps after it was taken back. */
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

/** Up to `size` rows beside the anchor, oldest first; `finish` = there are no more that way. */
function pageBeside(rows: ChatRecord[], anchor: string, isNewer: boolean, size: number) {
  const index = rows.findIndex(({ comment_id }) => comment_id === anchor);
  // An unknown anchor was sent a moment ago and is not stored yet: everything here is older.
  const place = anchor && index < 0 ? rows.length : index;
  const found = anchor ? (isNewer ? rows.slice(place + 1) : rows.slice(0, place)) : rows;
  // With an anchor the page lies next to it; without one, "newer" means the newest page.
  const fromStart = isNewer === (anchor !== '');
  return { rows: fromStart ? found.slice(0, size) : found.slice(-size), finish: found.length <= size };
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

/** Chat history, questions, muting and switches of a live. */
export function chatRoutes(
  world: World,
  studios: Studios,
  endConnection: (caller: Caller, userId: string) => void,
): Routes {
  const setSwitch =
    (name: keyof typeof SWITCH_ACTIONS, field: string): Routes[string] =>
    (request) => {
      const { live, studio, fields } = studios.caller(request);
      studio.switches[name] = numberOf(fields[field]);
      studios.system(live, SWITCH_ACTIONS[name][studio.switches[name] ? 1 : 0]);
      return {};
    };

  return {
    [`${HOME}/save_msg`]: (request) => {
      const caller = studios.caller(request);
      const record = teacherRecord(caller.fields, caller.person, world.now());
      addRecord(caller, { ...record, comment_id: record.comment_id || `c${world.nextId()}` });
      return {};
    },

    [`${HOME}/get_history_msg`]: (request) => {
      const { studio, fields } = studios.caller(request);
      const isNewer = textOf(fields.loadOrder) === '1';
      const { rows, finish } = pageBeside(
        studio.chat,
        textOf(fields.comment_id),
        isNewer,
        Math.max(1, numberOf(fields.size, 20)),
      );
      return { msgs: rows, finish };
    },

    [`${HOME}/get_questions`]: (request) => {
      const { studio, fields } = studios.caller(request);
      const kind = textOf(fields.type);
      const found = studio.chat.filter(
        (record) => (kind !== '2' && record.type === 1) || (kind !== '1' && isAnswer(record)),
      );
      const held = found.findIndex(({ comment_id }) => comment_id === textOf(fields.comment_id));
      const rest = found.slice(held + 1);
      const size = Math.max(1, numberOf(fields.size, 6));
      return { questions: rest.slice(0, size), finish: rest.length <= size };
    },

    [`${HOME}/comment_to_qus`]: (request) => {
      const { live, studio, fields } = studios.caller(request);
      const record = studio.chat.find(({ comment_id }) => comment_id === textOf(fields.comment_id));
      const type = numberOf(fields.type);
      if (record) record.type = type;
      studios.system(live, 'updateMsgType', { comment_id: textOf(fields.comment_id), type });
      return {};
    },
    [`${HOME}/recall_msg`]: (request) => {
      const { live, studio, fields } = studios.caller(request);
      const record = takeBack(studio, textOf(fields.comment_id));
      if (!record) return {};
      const { user_id, comment_id } = record;
      studios.system(live, 'deleteMineMsg', { user_id, comment_id });
      return {};
    },

    [`${HOME}/forbid_user`]: (request) => {
      const caller = studios.caller(request);
      const userId = textOf(caller.fields.user_id);
      if (studios.teacherOf(userId) && caller.live.lecturers.includes(studios.teacherOf(userId)!.unionid)) {
        throw noRight('不能禁言讲师', 'Teachers cannot be muted');
      }
      if (!caller.studio.muted.includes(userId)) caller.studio.muted.push(userId);
      endConnection(caller, userId);
      studios.system(caller.live, 'forbidUserInfo', { user_id: userId });
      return {};
    },
    [`${HOME}/allowUserInfo`]: (request) => {
      const { live, studio, fields } = studios.caller(request);
      const user_id = textOf(fields.user_id);
      studio.muted = studio.muted.filter((userId) => userId !== user_id);
      studios.system(live, 'cancelForbidUser', { user_id });
      return { res: 1 };
    },
    [`${HOME}/alive_student_list`]: (request) => {
      const { studio } = studios.caller(request);
      const list = studio.muted.map((userId) => {
        const author = studio.chat.find(({ user_id }) => user_id === userId);
        const viewer = studio.viewers[userId];
        return {
          user_id: userId,
          wx_nickname: viewer?.nickname ?? author?.wx_nickname ?? userId,
          wx_avatar: viewer?.avatar ?? author?.wx_avatar ?? '',
        };
      });
      return { list, count: list.length };
    },
    [`${HOME}/get_online_student_list`]: () => ({ list: [], total: 0 }),

    [`${HOME}/is_on_wall`]: setSwitch('show_on_wall', 'show_on_wall'),
    [`${HOME}/is_can_record`]: setSwitch('can_record', 'can_record'),
    [`${HOME}/forbidden`]: setSwitch('forbid_talk', 'action'),
    [`${HOME}/set_picture_switch`]: (request) => {
      studios.caller(request);
      return {};
    },

    'api/qv.scan.sensitive/1.0.0': (request) => {
      const words = sensitiveWordsIn(request.text('msg_content'));
      if (!words.length) return {};
      const text = { zh: '消息包含敏感词，请修改后再发送', en: 'The message holds sensitive words' };
      throw new Refusal(1, text, { sensitive_word: words }, 110);
    },
  };
}
