// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ConnectModes } from '@common/live-messages';
import { refusal } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import { useForbidListModule, useMeetingListModule, useRoomModule } from '../../store';
import { LIVE, openLive, OWN_ID, teacher } from '../../testing/open-live';
import { studentItems } from '../student-menu/student-items';
import { useConnectSwitch } from './use-connect-switch';
import { useNewestApplicant } from './use-newest-applicant';

let live: ReturnType<typeof openLive>;
/**
 * The requested states in order, as strings; refused requests are recorded too.
 */
let asked: string[];
let isRefused: boolean;
/** Another teacher switches it back before the answer comes. */
let isOvertaken: boolean;

beforeEach(() => {
  asked = [];
  isRefused = false;
  isOvertaken = false;
  // The faked server notes the request first, then refuses it or lets the opposite state be heard
  // before it answers. A request for 0 that is overtaken is thus preceded by a message with switch
  // 1.
  live = openLive({
    users: [teacher(OWN_ID)],
    answers: {
      [`${LIVE}connect/set_connect_switch`]: ({ state }) => {
        asked.push(String(state));
        if (isRefused) throw refusal(5, 'Not now');
        if (isOvertaken) live.im.hear('connect_switch', { switch: 1 - Number(state) });
        return { state };
      },
    },
  });
  // Without a stream connectionItems would offer a barred entry in place of the invitations.
  useRoomModule().isStreaming = true;
});
afterEach(() => {
  toast.closeAll();
  // Removes leftover dialogs, so that press can't find a button of an earlier test.
  document.body.replaceChildren();
  vi.useRealTimers();
});

/**
 * Waits for the button, because toggle puts its question only after asynchronous checks. The whole
 * trimmed text has to match.
 */
const press = async (text: string) => {
  const find = () => [...document.querySelectorAll('button')].find((one) => one.textContent?.trim() === text);
  await vi.waitFor(() => expect(find()).toBeDefined());
  find()!.click();
};

/**
 * The switch starts open, so the first toggle asks the server for 0.
 */
function openSwitch() {
  useRoomModule().openStuMeeting = true;
  return live.enter(useConnectSwitch);
}

test('two quick presses on the switch are one, and a refusal leaves it as it was', async () => {
  const { toggle } = openSwitch();
  isRefused = true;
  // Both calls are made before either has an answer; the second finds the switch busy and returns
  // without a request.
  await Promise.all([toggle(), toggle()]);
  expect(asked).toEqual(['0']);
  expect(useRoomModule().openStuMeeting).toBe(true);
  isRefused = false;
  // Works only if the refusal has released the busy flag; otherwise this press would be ignored
  // and the switch stay open.
  await toggle();
  expect(useRoomModule().openStuMeeting).toBe(false);
});

test('a late answer doesn’t undo what another teacher has switched since', async () => {
  const { toggle } = openSwitch();
  isOvertaken = true;
  await toggle();
  expect(asked).toEqual(['0']);
  // The answer said 0, but the message with 1 came during the request, so the store must not be
  // set from the answer.
  expect(useRoomModule().openStuMeeting).toBe(true);
});

test('applicants are not ignored without a question', async () => {
  const { toggle } = openSwitch();
  // With nobody applying, closing would go through without a dialog.
  useMeetingListModule().applyCount = 3;
  const cancelled = toggle();
  await press('取消');
  await cancelled;
  expect(asked).toEqual([]);
  const confirmed = toggle();
  // Another teacher is quicker.
  useRoomModule().openStuMeeting = false;
  // The wanted state was fixed before the question: the request is still 0, where a fresh look at
  // the store would turn it into 1 and open the switch again.
  await press('确定');
  await confirmed;
  expect(asked).toEqual(['0']);
});

const him = { user_id: 'u_li', user_name: 'Li', avatar: '', connect_mode: ConnectModes.video };
// Each case puts the student into one state through the stores and expects the labels in menu
// order. Invited and linked go through the same list and differ in connect_state alone, 1 against
// 3.
test.each<[string, () => void, string[]]>([
  ['watches', () => {}, ['邀请视频连麦', '邀请语音连麦', '禁言']],
  ['has applied', () => useMeetingListModule().updateApplyList([him as never]), ['接受申请', '禁言']],
  [
    'is invited',
    () => useMeetingListModule().updateOnStageList([{ ...him, connect_state: 1, connect_type: 2 }]),
    ['已发送视频连麦邀请', '禁言'],
  ],
  [
    'is linked',
    () => useMeetingListModule().updateOnStageList([{ ...him, connect_state: 3, connect_type: 2 }]),
    ['结束连麦', '禁言'],
  ],
  ['is muted', () => useForbidListModule().setForbid('u_li'), ['解除禁言后即可邀请学员连麦', '解除禁言']],
])('the menu of a student who %s', (_what, prepare, labels) => {
  prepare();
  const items = studentItems({ id: 'u_li', name: 'Li' }, 'list', live.services);
  expect(items.map(({ label }) => label)).toEqual(labels);
  useMeetingListModule().updateOnStageList([]);
});

// Leaving bars the connection but not the muting, whose entry sets no disabled flag at all.
test('an author who has left the live is offered no connection', () => {
  const labels = studentItems({ id: 'u_li', name: 'Li' }, 'chat', live.services, true);
  expect(labels.map(({ label, disabled }) => [label, disabled])).toEqual([
    ['该学员已离开直播间', true],
    ['禁言', undefined],
  ]);
});

test('a new applicant is news for 8 s, and stays while the pointer is on him', () => {
  vi.useFakeTimers();
  const { applicant, point } = live.enter(useNewestApplicant);
  const apply = (from_user_id: string) => live.im.hear('apply_connect', [{ from_user_id }]);
  // A message that isn't a list must be ignored without an error.
  live.im.hear('apply_connect', {});
  expect(applicant.value).toBeUndefined();
  apply('a');
  vi.advanceTimersByTime(5000);
  // Starts the 8 s anew: b comes at 5 s and would go at 13 s, so he is still there at 10 s, when
  // the withdrawal of a must not touch him.
  apply('b');
  vi.advanceTimersByTime(5000);
  live.im.hear('cancel_apply', { from_user_id: 'a' });
  expect(applicant.value?.from_user_id).toBe('b');
  // The pointer arrives at 10 s, so the end at 13 s is only noted and b is still shown at 20 s. He
  // goes within 2 s of the pointer leaving.
  point(true);
  vi.advanceTimersByTime(10_000);
  expect(applicant.value?.from_user_id).toBe('b');
  point(false);
  vi.advanceTimersByTime(2000);
  expect(applicant.value).toBeUndefined();

  // The open list has him already.
  useMeetingListModule().toggleShowMeetingList();
  apply('c');
  expect(applicant.value).toBeUndefined();
  useMeetingListModule().toggleShowMeetingList();
});
