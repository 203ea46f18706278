/*
 * Handles a live's chat on the teacher's side: saving and paging messages, questions and answers,
 * recalls, muting and the chat switches. Its state is in the studio, above all `chat`, which is
 * ordered from oldest to newest, and `muted`. Handlers change the studio first and then tell the
 * live with `studios.system`, so whoever reacts by asking again finds the new state. Building and
 * storing messages is left to the chat history helpers, which also keep duplicates and recalled
 * messages out.
 */
import { Refusal, type Routes } from '../../contract';
import type { ChatRecord } from '../../world/studio-model';
import type { World } from '../../world/world';
import { noRight } from '../support/refusals';
import { sensitiveWordsIn } from '../support/sensitive-words';
import { addRecord, isAnswer, takeBack, teacherRecord } from './chat-history';
import { numberOf, textOf, type Caller, type Studios } from './studios';

const HOME = '_alive/client';
/** Off, on. Clients tell of these changes, too; one that breaks off after its request can't. */
const SWITCH_ACTIONS = {
  show_on_wall: ['cancelOnWall', 'showOnWall'],
  can_record: ['cancelCanRecord', 'showCanRecord'],
  forbid_talk: ['cancelAllForbid', 'forbidTalk'],
} as const;

/** Up to `size` rows beside the anchor, oldest first; `finish` = there are no more that way. */
function pageBeside(rows: ChatRecord[], anchor: string, isNewer: boolean, size: number) {
  const index = rows.findIndex(({ comment_id }) => comment_id === anchor);
  // An unknown anchor was sent a moment ago and is not stored yet: everything here is older.
  const place = anchor && index < 0 ? rows.length : index;
  // The anchor itself is left out both ways. Of a, b, c, d, e with anchor c, newer gives d and e,
  // older gives a and b.
  const found = anchor ? (isNewer ? rows.slice(place + 1) : rows.slice(0, place)) : rows;
  // With an anchor the page lies next to it; without one, "newer" means the newest page.
  const fromStart = isNewer === (anchor !== '');
  // With ten rows, the anchor at index 6, older wanted and size 4, six rows are found. The last
  // four of them, 2 to 5, are returned and `finish` is false. The size must be at least 1, as
  // `slice(-0)` would return everything; callers see to that.
  return { rows: fromStart ? found.slice(0, size) : found.slice(-size), finish: found.length <= size };
}

/** Chat history, questions, muting and switches of a live. */
export function chatRoutes(
  world: World,
  studios: Studios,
  endConnection: (caller: Caller, userId: string) => void,
): Routes {
  // Builds one handler for each switch: `name` picks the stored switch and its pair of actions,
  // `field` the form field with the new value, which can have another name, as with `action`.
  const setSwitch =
    (name: keyof typeof SWITCH_ACTIONS, field: string): Routes[string] =>
    (request) => {
      const { live, studio, fields } = studios.caller(request);
      studio.switches[name] = numberOf(fields[field]);
      // Any number but 0 picks the second action, the one for on.
      studios.system(live, SWITCH_ACTIONS[name][studio.switches[name] ? 1 : 0]);
      return {};
    };

  return {
    [`${HOME}/save_msg`]: (request) => {
      const caller = studios.caller(request);
      const record = teacherRecord(caller.fields, caller.person, world.now());
      // A message without an id gets a new one, since `addRecord` drops a message whose id is
      // stored already and a second one without an id would be lost.
      addRecord(caller, { ...record, comment_id: record.comment_id || `c${world.nextId()}` });
      return {};
    },

    [`${HOME}/get_history_msg`]: (request) => {
      const { studio, fields } = studios.caller(request);
      // Any other value asks for older messages.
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
      // Kind 1 gives open questions, 2 gives answers, and anything else both. `addRecord` sets an
      // answered question to type 2, so it leaves the open ones.
      const found = studio.chat.filter(
        (record) => (kind !== '2' && record.type === 1) || (kind !== '1' && isAnswer(record)),
      );
      // The id is the last row the client holds. If it is not among these rows the index is -1,
      // and the rest starts at the first row.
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
      // Members are told even if the message is not in the history.
      studios.system(live, 'updateMsgType', { comment_id: textOf(fields.comment_id), type });
      return {};
    },
    [`${HOME}/recall_msg`]: (request) => {
      const { live, studio, fields } = studios.caller(request);
      const record = takeBack(studio, textOf(fields.comment_id));
      // `takeBack` has noted the id by now, so a message that is saved only later is still kept
      // out.
      if (!record) return {};
      const { user_id, comment_id } = record;
      studios.system(live, 'deleteMineMsg', { user_id, comment_id });
      return {};
    },

    [`${HOME}/forbid_user`]: (request) => {
      const caller = studios.caller(request);
      const userId = textOf(caller.fields.user_id);
      // Only lecturers of this very live are exempt; a teacher who merely watches it can be muted.
      if (studios.teacherOf(userId) && caller.live.lecturers.includes(studios.teacherOf(userId)!.unionid)) {
        throw noRight('不能禁言讲师', 'Teachers cannot be muted');
      }
      if (!caller.studio.muted.includes(userId)) caller.studio.muted.push(userId);
      // A muted student must not go on talking over a connection, so it ends before the members
      // are told.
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
      // The name comes from the viewer's entry, then from his first message in the history, and at
      // last the id stands in. The list therefore has a row for each muted id, even for one who
      // has left no other trace.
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
      // Only checks the text and stores nothing. The words found travel with the refusal, so the
      // caller can show them.
      const words = sensitiveWordsIn(request.text('msg_content'));
      if (!words.length) return {};
      const text = { zh: '消息包含敏感词，请修改后再发送', en: 'The message holds sensitive words' };
      throw new Refusal(1, text, { sensitive_word: words }, 110);
    },
  };
}
