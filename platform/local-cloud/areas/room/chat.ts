/*
 * Stores the discussion messages that clients send in, refuses muted students and sensitive words,
 * and pages through the history. Both save routes share one function, which hands an accepted
 * message to keepMessage; revoking and listing work on the same room.chat array, oldest row first.
 * The speak and check_words handlers change nothing: they answer with an empty object or refuse.
 */
import { hasOnlyPlainPictures } from '@common/plain-pictures';
import { isOwnRoleStudent } from '@common/roles';
import type { CloudRequest, CloudServices, Routes } from '../../contract';
import type { ChatRow } from '../../world/room-model';
import { badFields, noRight, plainRefusal } from '../support/refusals';
import { hasSensitiveWord } from '../support/sensitive-words';
import type { Caller, Access } from './access';
import { keepMessage } from './chat-history';

/** More than the messages between the clients can hold, with a quote. */
const MOST_CHARACTERS = 30_000;

const muted = () => plainRefusal('你已被禁言', 'You are muted');

/** The discussion of a class. Its messages travel between the clients, perhaps past this server: they store them. */
export function chatRoutes({ rates }: CloudServices, access: Access): Routes {
  function save(request: CloudRequest): object {
    const caller: Caller = access.caller(request);
    const id = request.text('msg_id');
    if (!id) throw badFields('缺少消息编号', 'The message has no id');
    // The author is the second part of the id, as keepHeardChat builds it: "1001-u5-77" belongs to
    // u5.
    const { me, role } = caller;
    // Another's message would be known already when its author stores it.
    if (isOwnRoleStudent(role) && id.split('-')[1] !== me.user_id) throw noRight();
    const { chat } = caller.room;
    // A message already heard over IM is answered as stored. This stands before the rate and mute
    // checks, so storing it again costs no allowance, and works for a student muted since he wrote
    // it.
    if (chat.some((row) => row.id === id)) return {};
    const length = request.text('msg_content').length + request.text('src_msg_content').length;
    if (length > MOST_CHARACTERS) throw badFields('消息过长', 'The message is too long');
    if (!rates.take('message', `history ${me.user_id}`))
      throw plainRefusal('发送过于频繁', 'Too many messages');
    if (isOwnRoleStudent(role) && me.is_forbid_words) throw muted();
    if (isOwnRoleStudent(role) && !hasOnlyPlainPictures(request.text('msg_content')))
      throw badFields('不支持这种图片格式', 'Pictures of this kind cannot be sent');
    keepMessage(caller.room, me, {
      id,
      content: request.text('msg_content'),
      srcId: request.text('src_msg_id'),
      srcUserId: request.text('src_user_id'),
      srcUserName: request.text('src_user_name'),
      srcContent: request.text('src_msg_content'),
    });
    return {};
  }

  return {
    'manage/qv.big_class.student.speak': (request) => {
      const { me, role } = access.caller(request);
      // While all are muted, single students may be allowed to write.
      if (isOwnRoleStudent(role) && me.is_forbid_words) throw muted();
      return {};
    },

    'message/qv.big_class.client.check_words': (request) => {
      if (hasSensitiveWord(request.text('text'))) {
        throw plainRefusal('消息包含敏感词，请修改后再发送', 'The message holds sensitive words');
      }
      return {};
    },

    'message/qv.big_class.teacher_discuss_msg.save': save,
    'message/qv.big_class.student_discuss_msg.save': save,

    // Keep revoked rows: clients page on from them.
    'message/qv.big_class.discuss_msg.msg_revoked': (request) => {
      const { room, me, role } = access.caller(request);
      // An id that the history doesn't know is no error: the answer is the same, and nothing
      // changes.
      const row = room.chat.find(({ id }) => id === request.text('msg_id'));
      if (row && isOwnRoleStudent(role) && row.member_id !== me.user_id) throw noRight();
      if (row) row.revoked = true;
      return {};
    },

    'message/qv.big_class.discuss_msg.list': (request) => {
      const { chat } = access.caller(request).room;
      const before = request.text('id') || request.text('msg_id');
      // With an unknown id findIndex gives -1, which becomes slice(0, 0): an empty page, not the
      // newest rows again.
      const older = before
        ? chat.slice(
            0,
            Math.max(
              0,
              chat.findIndex(({ id }) => id === before),
            ),
          )
        : chat;
      const shown = (rows: ChatRow[]) => rows.filter((row) => !row.revoked);
      // Of rows a to e with c revoked, asking for 2 before e leaves a, b, d, takes b, d and
      // answers d, b: newest first. The total is 4, as it counts the whole history without revoked
      // rows. The size is at least 1, because slice(-0) would give everything.
      return {
        total: shown(chat).length,
        list: shown(older)
          .slice(-Math.max(1, request.number('page_size', 10)))
          .reverse()
          .map(({ member_id, revoked: _revoked, ...row }) => ({
            ...row,
            interact_id: row.id,
            userId: member_id,
          })),
      };
    },
  };
}
