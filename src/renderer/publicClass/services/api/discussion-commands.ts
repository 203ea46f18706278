import type { Flag } from '@common/records';
import { eachOf, numbersOf } from '@common/wire-numbers';
import { HttpClient, LiveStreamHttp } from '@foundation/http';
import { publicClassIpc } from '../../bridge';
import { me, ownLive, postToShop, shopRecord, type Fields } from './posts';

/** Longest time that a message waits for the word check. */
const WordCheckHttp = new HttpClient('publicClass', { isAutoAddDomain: false, timeoutMs: 2000 });

/** A command that says whose shop it is, and one that says who asks, too. */
const inShop =
  (command: string) =>
  <Answer = unknown>(buz_data: Fields) =>
    postToShop<Answer>(command, { app_id: ownLive().app_id, buz_data });
const asTeacher =
  (command: string) =>
  <Answer = unknown>(buz_data: Fields) =>
    postToShop<Answer>(command, shopRecord(buz_data));
const plainly =
  (command: string) =>
  <Answer = unknown>(buz_data: Fields = {}) =>
    postToShop<Answer>(command, { buz_data });

interface BlockedWords {
  sensitive_word?: string[];
}

/** The shop's settings for reminders. */
export interface ReminderService {
  is_person_message_push?: unknown;
  live_switch_state?: number;
}

/** History, questions and switches of the chat. */
export const discussionCommands = {
  getDiscussData: asTeacher('get_history_msg'),
  getQuestionsData: asTeacher('get_questions'),
  recallMsg: inShop('recall_msg'),
  forbidUserInfo: inShop('forbid_user'),
  unForbidStudent: (buz_data: Fields) =>
    inShop('allowUserInfo')<{ res?: number }>(buz_data).then(numbersOf('res')),
  saveMsg: asTeacher('save_msg'),
  /** Turns a message into a question, and back. */
  updateMsgType: (comment_id: string, type: Flag) =>
    postToShop('comment_to_qus', { ...ownLive(), ...me(), comment_id, type }),
  onWall: inShop('is_on_wall'),
  canRecord: inShop('is_can_record'),
  forbidden: inShop('forbidden'),
  canPicture: inShop('set_picture_switch'),
  /** The whole answer: code 0 passes, 1 blocks, anything else says nothing about the words. */
  sensitiveCheck: (msg_content: string, user_role: number) =>
    WordCheckHttp.postForEnvelope<BlockedWords>(
      publicClassIpc.getServiceAddress('wordCheck').replace(/^https?:\/\//, ''),
      { ...ownLive(), ...me(), user_role, msg_content, content_type: 0, more_info: '' },
    ),

  getGoodsList: asTeacher('get_goods_lists'),
  getMarketingGoodsList: <Answer = unknown>(record: Fields) =>
    LiveStreamHttp.post<Answer>(
      '_live_client_sever/qv.ecommerce.alive_goods_system.marketing.list.get/1.0.0',
      { bizData: { ...record, app_id: ownLive().app_id, ...me() } },
    ),
  changeMarketingGoods: (record: Fields) =>
    postToShop('qv.user.display_package.edit', { bizData: { ...record, userId: me().user_id } }),
  getStudentsList: inShop('alive_student_list'),
  getOnlineStudentsList: inShop('get_online_student_list'),
  getPreviewList: plainly('preview/list'),
  getPreviewChooseList: plainly('preview/choose_list'),
  createPreview: plainly('preview/create'),
  subscribePreview: plainly('preview/subscribe'),
  unSubscribePreview: plainly('preview/unsubscribe'),
  getPreviewMsgData: plainly('preview/get_msg_data'),
  getPreviewConfig: () =>
    plainly('preview/get_config')<ReminderService>().then(numbersOf('live_switch_state')),
  /** Whether this teacher is reminded of each of the lives. */
  getSubscriptionStates: async (buz_data: Fields) => {
    const answer = await plainly('get_subscription_state')<{ list?: { is_subscribe: number }[] } | null>(
      buz_data,
    );
    return eachOf(numbersOf<{ is_subscribe: number }>('is_subscribe'))(answer?.list);
  },
};
