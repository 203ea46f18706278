/*
 * Pins the Chinese failure and success texts, or their absence, for several kinds of message.
 */
import { expect, test } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { sendFailText, sendSuccessText } from './feedback-texts';

const assistant = { is_assistant: 1 };

// A set flag takes the microphone away but brings a student onto the podium. The assistant's row
// differs only in the success text, and a message without data has no text.
test.each([
  [Kinds.AUTH_MIC_MSG, { flag: 1, all: false }, '禁用麦克风失败', '已关闭麦克风'],
  [Kinds.AUTH_BOARD_MSG, { flag: 0 }, '授权画板失败', '已授权画板'],
  [Kinds.UPTO_PLATFORM_MSG, { flag: 1 }, '邀请学员上台失败', '学员已上台'],
  [
    Kinds.UPTO_PLATFORM_MSG,
    { flag: 1, userInfo: assistant },
    '邀请学员上台失败',
    '你已上台，可以和大家互动了',
  ],
  [Kinds.UPTO_ON_BOARD_MSG, { flag: 1 }, '操作失败', undefined],
  [Kinds.RANK_LIST_MSG, { action: 'close' }, '操作失败', undefined],
  [Kinds.STUDENT_INFO, {}, undefined, undefined],
  [Kinds.AUTH_MIC_MSG, undefined, undefined, undefined],
])('kind %s with %o: failed "%s", sent "%s"', (type, data, failed, sent) => {
  expect([sendFailText({ type, data }), sendSuccessText({ type, data })]).toEqual([failed, sent]);
});
