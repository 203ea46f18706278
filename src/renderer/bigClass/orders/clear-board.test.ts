// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { OnBoardMode } from '@classroom/constants';
import { useOperateAuthModule } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { member, openClass } from '../testing/open-class';
import { uncoverBoard } from './clear-board';

// The smaller side decides against the limit of 75 percent: 98% by 90% gives 90 and covers the
// board, 41% by 90% gives 41 and does not. In adaptive mode the size is not looked at.
test.each([
  { how: 'fill the board', mode: OnBoardMode.adaptive, width: '', leave: ['a', 'b'] },
  { how: 'stand freely', mode: OnBoardMode.free, width: '41%', leave: undefined },
  { how: 'were pulled over all of it', mode: OnBoardMode.free, width: '98%', leave: ['a', 'b'] },
])('videos that $how: $leave go for new courseware', ({ mode, width, leave }) => {
  const { root, messages } = openClass();
  const members = useOperateAuthModule();
  const dragData = { board: { width, height: '90%' } };
  for (const user_id of ['a', 'b']) {
    members.addNewUser(member(user_id));
    members.addOnBoardId({ userId: user_id, onBoardDetail: { mode, dragData } });
  }
  uncoverBoard(root);
  // Without a message at(-1) is undefined, which is what the row with videos left in place
  // expects.
  expect(messages.sent.at(-1)?.data.userList.map((one: MemberRecord) => one.user_id)).toEqual(leave);
});
