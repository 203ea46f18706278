// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, test } from 'vitest';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { publicClassIpc } from '../../bridge';
import type { OnlineUser } from '../../records';
import { useMulTeachersModule, useRoomModule, useTimersModule, type TeacherStatus } from '../../store';
import { noteOf } from './teacher-notes';
import { useTeacherButtons } from './use-teacher-buttons';

const user = (user_id: string, on_stage = 0) =>
  ({
    user_id,
    user_name: user_id,
    user_type: 0,
    role_type: user_id === 'u_host' ? 0 : 1,
    on_stage,
    sort: 0,
  }) as OnlineUser;

function open(me: string, about: OnlineUser, status?: TeacherStatus, countdown?: number, others = 0) {
  setPageStage({}, { settings: { real_user_id: me } });
  setActivePinia(createPinia());
  useRoomModule().setRoomInfo({ user_id: me, is_round_table_on: 1, round_table_main_user_id: 'u_host' });
  const more = Array.from({ length: others }, (_, index) => user(`u_${index}`, 1));
  useMulTeachersModule().setOnlineUsers([user('u_host', 1), about, ...more]);
  if (status) useTimersModule().replaceTimer({ uid: about.user_id, name: status, countdown });
  const services = { stage: { host: {}, guest: {} } };
  const { buttons } = enterView(
    () => ({ buttons: useTeacherButtons()(about) }),
    createPage({ ipc: publicClassIpc, services }),
  );
  return [noteOf(about), buttons.map(({ label, whyNot }) => label + (whyNot ? ' -' : '')).join(' ')];
}

const guest = user('u_guest');
test.each<[TeacherStatus | undefined, number | undefined, string, string]>([
  [undefined, undefined, '', '邀请连麦'],
  ['inviting', 20, '等待接受邀请 20s', '取消'],
  ['inviting', -1, '等待接受邀请', '取消'],
  ['appling', 20, '对方申请连麦，20s后自动忽略', '拒绝 同意'],
  ['joining', 15, '已同意申请，正在接通', ''],
  ['unresponse', undefined, '嘉宾未接听', '邀请连麦'],
])('the host sees a guest with %s (%s s)', (status, countdown, note, buttons) => {
  expect(open('u_host', guest, status, countdown)).toEqual([note, buttons]);
});

test.each<[TeacherStatus | undefined, number | undefined, string, string]>([
  [undefined, undefined, '', '申请连麦'],
  ['appling', 20, '等待主讲人同意 20s', '取消申请'],
  ['beInviting', -1, '主讲人邀请你连麦', '拒绝 同意'],
  ['ignoreByHost', undefined, '主讲人未处理', '申请连麦'],
])('a guest sees himself with %s (%s s)', (status, countdown, note, buttons) => {
  expect(open('u_guest', guest, status, countdown)).toEqual([note, buttons]);
});

test('nobody is invited onto a full stage, and guests have no say about each other', () => {
  expect(open('u_host', guest, undefined, undefined, 5)[1]).toBe('邀请连麦 -');
  expect(open('u_guest', user('u_other', 1))).toEqual(['连麦中 00:00:00', '']);
});
