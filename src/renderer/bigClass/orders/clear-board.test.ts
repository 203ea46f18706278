import { createPinia, setActivePinia } from 'pinia';
import { expect, test, vi } from 'vitest';
import { OnBoardMode } from '@classroom/constants';
import { useOperateAuthModule } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { uncoverBoard } from './clear-board';

test.each([
  { how: 'fill the board', mode: OnBoardMode.adaptive, width: '', leave: ['a', 'b'] },
  { how: 'stand freely', mode: OnBoardMode.free, width: '41%', leave: undefined },
  { how: 'were pulled over all of it', mode: OnBoardMode.free, width: '98%', leave: ['a', 'b'] },
])('videos that $how: $leave go for new courseware', ({ mode, width, leave }) => {
  installFakeShell();
  setActivePinia(createPinia());
  const members = useOperateAuthModule();
  const dragData = { board: { width, height: '90%' } };
  for (const user_id of ['a', 'b']) {
    members.addNewUser({ user_id, role: 1, is_online: 1 } as MemberRecord);
    members.addOnBoardId({ userId: user_id, onBoardDetail: { mode, dragData } });
  }
  const sentCustomMsg = vi.fn();
  uncoverBoard({ quorvoMsg: { sentCustomMsg } } as never);
  const [message] = sentCustomMsg.mock.lastCall ?? [];
  expect(message?.data.userList.map((one: MemberRecord) => one.user_id)).toEqual(leave);
});
