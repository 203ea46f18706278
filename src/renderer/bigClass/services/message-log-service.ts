import { usePersonalInfoModule, useClassGlobalModule, type HistoryMessage } from '@classroom/store';
import type { LessonDataService } from '@classroom/lesson';
import { listOf } from '@common/wire-numbers';
import { BigClassHttp, untilAnswered } from '@foundation/http';
import { Turns } from '@foundation/utilities/turns';
import { ownId, postForLesson } from './lesson-commands';

/** A chat message as the server keeps it. */
interface SavedMessage {
  id: string;
  /** 0 text, 2 with a picture. */
  contentType: 0 | 2;
  content: string;
  srcId?: string;
  srcContent?: string;
  srcUserName?: string;
  srcUserId?: string;
  atUserList?: string[];
}

interface HistoryQuery {
  /** Older than the row with this number, else than this message. */
  id?: string | number;
  msgId?: string;
  pageSize?: number;
  sort?: 1 | 2;
}

/** The chat as the server remembers it. */
export class MessageLogService {
  private readonly turns = new Turns();

  constructor(private readonly lesson: LessonDataService) {}

  /** The room has heard it, so the history follows; what is taken back has to stand there first. */
  private keep(messageId: string, send: () => Promise<unknown>): Promise<unknown> {
    return this.turns.take(messageId, () => untilAnswered(send));
  }

  saveMessage(message: SavedMessage) {
    const isTeacher = ownId() === useClassGlobalModule().teacher.user_id;
    const { room_id } = this.lesson.getLessonData('room_id');
    const command = isTeacher
      ? 'message/qv.big_class.teacher_discuss_msg.save'
      : 'message/qv.big_class.student_discuss_msg.save';
    const fields = {
      room_id,
      content_type: message.contentType,
      msg_content: message.content,
      user_id: ownId(),
      msg_id: message.id,
      src_msg_id: message.srcId,
      src_msg_content: message.srcContent,
      src_user_name: message.srcUserName,
      src_user_id: message.srcUserId,
      at_users: message.atUserList ?? [],
    };
    return this.keep(message.id, () => postForLesson(command, fields));
  }

  revokedMessage(msgId: string) {
    return this.keep(msgId, () =>
      postForLesson('message/qv.big_class.discuss_msg.msg_revoked', { msg_id: msgId }),
    );
  }

  /** Newest first. */
  async getHistoryMessage({ id, msgId, pageSize = 10, sort = 2 }: HistoryQuery = {}) {
    const answer = await postForLesson<{ list: HistoryMessage[]; total: number }>(
      'message/qv.big_class.discuss_msg.list',
      { sort, page_size: pageSize, ...(id ? { id } : {}), ...(msgId ? { msg_id: msgId } : {}) },
    );
    return { list: listOf(answer?.list), total: answer?.total || 0 };
  }

  /** Rejects with code 1 for words that may not be said. */
  sensitiveFilter(text: string) {
    const { app_id } = this.lesson.getLessonData('app_id');
    return BigClassHttp.post('message/qv.big_class.client.check_words', { app_id, text });
  }

  checkStudentSpeak() {
    return postForLesson('manage/qv.big_class.student.speak', {
      user_id: usePersonalInfoModule().getUserInfo.real_user_id,
      t_user_id: ownId(),
    });
  }
}
