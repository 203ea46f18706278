import type { Flag } from '@common/records';
import { eachOf, numbersOf } from '@common/wire-numbers';
import { ToolKindConstants, ToolStates, type ToolKind, type ToolState } from '@classroom/constants';
import { usePersonalInfoModule, useToolsModule } from '@classroom/store';
import { ownId, postForLesson } from './lesson-commands';

interface Chosen {
  userId: string;
  userName?: string;
}

/** An open tool as the server keeps it, for members who enter later. */
export interface StoredTool {
  tools_type: ToolKind;
  state: number;
  unique_key: string;
  operate_user_id: string;
  extra_data: Partial<{
    responded_count: number;
    should_respond_count: number;
    left_time: number;
    lesson_user_id: string;
    username: string;
    rand_list: Chosen[];
    rand_res: Chosen | null;
  }>;
}

export interface Question {
  id: string;
  answerItems: readonly string[];
  answerRightItems: readonly string[];
  onLineUserIds: readonly string[];
  /** 0 choice, 1 true or false. */
  questionType: 0 | 1;
  /** Seconds. */
  time: number;
}

/** `{}` while no question runs. */
export interface StoredQuestion {
  question_id: string;
  question_type: number;
  answer_items: Record<string, unknown>;
  right_answer: string[];
  online_user_ids: string[];
  /* Seconds; together the whole time. */
  time_used: number;
  left_time: number;
  /** 1: the tool is over, but its results are still open. */
  is_finished: Flag;
  list: { user_id: string; answer: string[]; is_right: Flag; time_used: number }[];
}

interface SignInStart {
  exist: Flag;
  signin_num: number;
  /** Seconds. */
  time: { continue_time: number; remaining_time: number };
  unique_key: string;
  operate_user_id: string;
}

export interface SignInRecord {
  created_at: string;
  signin_num: number;
  state: number;
  unique_key: string;
}

/** The later pages come in `list`, the first in both. */
export interface SignedStudents {
  memberList?: { wx_avatar: string; wx_nickname: string }[];
  list?: { wx_avatar: string; wx_nickname: string }[];
  total: number;
}

export interface StoredSharing {
  is_multi_share: 0 | 1 | 2;
  controller_id: string;
  puppet_id: string;
  perspective_follow: Flag;
  current_switch_status: number;
  is_allow_control: Flag;
  screen_type: Flag;
}

const permission = (token?: string) => (token ? { permission_token: token } : {});

/** The interaction tools as the server keeps them. */
export class ToolService {
  /** A token that the steps of opening or closing a tool carry; rejects without the right. */
  checkToolAuthWithoutRole(operateUserId: string, operateType: ToolKind) {
    return postForLesson<{ token: string }>('permission/qv.big_class.permission.operate_permission', {
      operate_user_id: operateUserId,
      operate_type: operateType,
    });
  }

  addTool(toolType: ToolKind, continueTime: number, permissionToken?: string) {
    return postForLesson<{ unique_key: string }>('tools/qv.big_class.tools.add', {
      tools_type: toolType,
      continue_time: continueTime,
      operate_user_id: ownId(),
      ...permission(permissionToken),
    });
  }

  updateToolState(
    toolType: ToolKind,
    state: ToolState,
    uniqueKey: string | undefined,
    shouldRespondCount = 0,
    executionTime = 0,
    permissionToken?: string,
  ) {
    return postForLesson('tools/qv.big_class.tools.update_state', {
      tools_type: toolType,
      state,
      unique_key: uniqueKey,
      should_respond_count: shouldRespondCount,
      continue_time: executionTime,
      operate_user_id: ownId(),
      ...permission(permissionToken),
    });
  }

  async getToolState(): Promise<{ list: StoredTool[] }> {
    const answer = await postForLesson<{ list: StoredTool[] }>('tools/qv.big_class.tools.select');
    return { ...answer, list: eachOf(numbersOf<StoredTool>('state'))(answer?.list) };
  }

  /* Places of tool windows. */

  setToolInfo(toolType: ToolKind, cacheData: string) {
    return postForLesson('tools/qv.big_class.tools.cache', {
      tools_type: toolType,
      action: 0,
      cache_data: cacheData,
    });
  }

  getToolInfo() {
    return postForLesson<Partial<Record<ToolKind, string>>>('tools/qv.big_class.tools.cache', { action: 1 });
  }

  deleteToolInfo(toolType: ToolKind) {
    return postForLesson('tools/qv.big_class.tools.cache', { tools_type: toolType, action: 2 });
  }

  /* Answer machine. */

  startAnswerQuestion(question: Question, permissionToken?: string) {
    return postForLesson('course/qv.big_class.lesson_question.start', {
      teacher_id: ownId(),
      question_id: question.id,
      question_item: question.answerItems,
      right_answer: question.answerRightItems,
      online_user_ids: question.onLineUserIds,
      question_type: question.questionType,
      left_time: question.time,
      permission_token: permissionToken,
    });
  }

  finishAnswerQuestion(question: Pick<Question, 'id'>, permissionToken?: string) {
    return postForLesson('course/qv.big_class.lesson_question.stop', {
      question_id: question.id,
      permission_token: permissionToken,
    });
  }

  /** The question's results are closed: who enters later has none. */
  closeAnswerQuestion(id: string) {
    return this.updateToolState(ToolKindConstants.ANSWER_MACHINE, ToolStates.CLOSED, id);
  }

  submitAnswer(answer: { id: string; userId: string; answer: string[]; isRight: Flag }) {
    return postForLesson('course/qv.big_class.lesson_question.commit', {
      question_id: answer.id,
      student_id: answer.userId,
      answer: answer.answer,
      is_right: answer.isRight,
    });
  }

  getAnswer() {
    return postForLesson<Partial<StoredQuestion>>('course/qv.big_class.lesson_question.get_new', {
      lesson_user_id: ownId(),
    });
  }

  /* Responder. */

  getResponderResult() {
    return postForLesson<{ lesson_user_id: string; username: string }>(
      'tools/qv.big_class.tools.rob_pub_answer',
      { key: responderKey() },
    );
  }

  clickToResponse() {
    return postForLesson<{ is_success: Flag }>('tools/qv.big_class.tools.rob_answer', {
      lesson_user_id: ownId(),
      key: responderKey(),
      username: usePersonalInfoModule().getUserInfo.user_name,
    });
  }

  startRandomSelect(userList: readonly Chosen[], uniqueKey: string | undefined) {
    return postForLesson<{ result: Chosen | null }>('tools/qv.big_class.tools.choose_rand_user', {
      user_list: userList,
      unique_key: uniqueKey,
    });
  }

  /* Carousel of students on the podium. */

  getRotationSetting() {
    return postForLesson<{ is_start: Flag; type: number; each_time: number } | []>(
      'tools/qv.big_class.rotation.get',
    );
  }

  setRotationSetting(setting: { isStart: Flag; eachTime: number; type: number; teacherId: string }) {
    return postForLesson('tools/qv.big_class.rotation.set', {
      is_start: setting.isStart,
      each_time: setting.eachTime,
      type: setting.type,
      lesson_teacher_id: setting.teacherId,
    });
  }

  /* Screen sharing. */

  getMultiScreenShareDetail() {
    return postForLesson<Partial<StoredSharing>>('tools/qv.big_class.tools.multi_screen_get');
  }

  setMultiScreenShareDetail(fields: Partial<StoredSharing>) {
    return postForLesson('tools/qv.big_class.tools.multi_screen_store', fields);
  }

  getSingleScreenShareDetail() {
    return postForLesson<{ controller_id: string }>('tools/qv.big_class.tools.get_single_screen');
  }

  setSingleScreenShare(fields: { controller_id: string; is_multi_share: Flag }) {
    return postForLesson('tools/qv.big_class.tools.single_screen_set', fields);
  }

  /* Sign-in. */

  getAttendanceInit(lessonUserId: string) {
    return postForLesson<Partial<SignInStart>>('course/qv.big_class.lesson_signin.signinInit', {
      lesson_user_id: lessonUserId,
    });
  }

  signAttendance(uniqueKey: string | undefined, lessonUserId: string, operateUserId: string) {
    return postForLesson('course/qv.big_class.lesson_signin.signin', {
      unique_key: uniqueKey,
      lesson_user_id: lessonUserId,
      operate_user_id: operateUserId,
    });
  }

  async getAttendanceRecordList({ pageIndex = 1, pageSize = 8 } = {}) {
    const answer = await postForLesson<{ list: SignInRecord[]; total: number }>(
      'course/qv.big_class.lesson_signin.getSignInData',
      { tools_type: ToolKindConstants.ATTENDANCE, page_index: pageIndex, page_size: pageSize },
    );
    return { ...answer, list: eachOf(numbersOf<SignInRecord>('state'))(answer?.list) };
  }

  getAttendanceStudentList({ pageIndex = 1, pageSize = 30, uniqueKey = '' } = {}) {
    return postForLesson<SignedStudents>('course/qv.big_class.lesson_signin.getSignInUserList', {
      page_index: pageIndex,
      page_size: pageSize,
      unique_key: uniqueKey,
    });
  }

  getAttendanceSignInCount(uniqueKey: string) {
    return postForLesson<{ count: number }>('course/qv.big_class.lesson_signin.getSignInUserCount', {
      unique_key: uniqueKey,
    });
  }
}

const responderKey = () => useToolsModule().getToolUniquekey(ToolKindConstants.RESPONDER);
