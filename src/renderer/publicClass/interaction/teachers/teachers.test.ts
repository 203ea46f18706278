// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { OnlineUser } from '../../records';
import { useTimersModule, type TeacherStatus } from '../../store';
import { openLive, teacher } from '../../testing/open-live';
import { noteOf } from './teacher-notes';
import { useTeacherButtons } from './use-teacher-buttons';

/**
 * Off stage, so that the notes and buttons come from the timers and not from a running link.
 */
const guest = teacher('u_guest', { on_stage: 0 });

/**
 * Opens a round-table live as `me` under the host `u_host` and returns the note and the buttons
 * about one teacher. Labels are joined by spaces, and " -" follows a button that can't be pressed.
 */
function open(me: string, about: OnlineUser, status?: TeacherStatus, countdown?: number, others = 0) {
  const more = Array.from({ length: others }, (_, index) => teacher(`u_${index}`));
  const { enter } = openLive({
    userId: me,
    room: { is_round_table_on: 1, round_table_main_user_id: 'u_host' },
    users: [teacher('u_host', { role_type: 0 }), about, ...more],
    services: { stage: { host: {}, guest: {} } },
  });
  if (status) useTimersModule().replaceTimer({ uid: about.user_id, name: status, countdown });
  const { buttons } = enter(() => ({ buttons: useTeacherButtons()(about) }));
  return [noteOf(about), buttons.map(({ label, whyNot }) => label + (whyNot ? ' -' : '')).join(' ')];
}

// A countdown of -1 stands for no limit: the note then leaves out the seconds, and the buttons
// stay the same.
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

// The same `appling` that gives the host two answers gives the guest himself one button to take it
// back.
test.each<[TeacherStatus | undefined, number | undefined, string, string]>([
  [undefined, undefined, '', '申请连麦'],
  ['appling', 20, '等待主讲人同意 20s', '取消申请'],
  ['beInviting', -1, '主讲人邀请你连麦', '拒绝 同意'],
  ['ignoreByHost', undefined, '主讲人未处理', '申请连麦'],
])('a guest sees himself with %s (%s s)', (status, countdown, note, buttons) => {
  expect(open('u_guest', guest, status, countdown)).toEqual([note, buttons]);
});

test('nobody is invited onto a full stage, and guests have no say about each other', () => {
  // The host and five more teachers are on stage, six in all, which fills it: the button stays but
  // is marked.
  expect(open('u_host', guest, undefined, undefined, 5)[1]).toBe('邀请连麦 -');
  // Without a timer the clock of a link shows zero.
  expect(open('u_guest', teacher('u_other'))).toEqual(['连麦中 00:00:00', '']);
});
