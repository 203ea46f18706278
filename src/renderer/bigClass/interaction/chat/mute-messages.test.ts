// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { messageTime } from '@common/message-id';
import { useClassGlobalModule, useUsersModule } from '@classroom/store';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { toast } from '@foundation/ui/toast/toast';
import { listOf, member, openClass } from '../../testing/open-class';
import { useMuteMessages } from './use-mute-messages';

// Each test puts in fake timers; left in place they would stop the clock for the next one.
afterEach(() => void vi.useRealTimers());

test('a student whom the server does not mute is told that he may write, and so is who muted him', async () => {
  vi.useFakeTimers();
  // The refusal comes at once and is final, so the request must not be repeated; the call count
  // below checks that.
  const updateStudentForbidWordsState = vi.fn().mockRejectedValue({ msg: 'Not now' });
  // The server's list has the last word: it says 0, and the store must agree in the end.
  const getUserList = async () => listOf([member('lu_1', { is_forbid_words: 0 })]);
  const { enter, messages } = openClass({
    services: { courseManage: { updateStudentForbidWordsState, getUserList } },
  });
  const users = useUsersModule();
  users.commit('initUsers', { lu_1: member('lu_1') });
  const error = vi.spyOn(toast, 'error');
  const { leave } = enter(useMuteMessages);

  // Starts the sequence: the order goes out, the server refuses it, and one more message has to
  // correct what the class heard.
  messages.sentCustomMsg({ type: 4, data: { userId: 'lu_1', flag: 1 } });
  await vi.advanceTimersByTimeAsync(3000);
  expect(error).toHaveBeenCalledOnce();
  expect(users.users.lu_1!.is_forbid_words).toBe(0);
  // The order itself and the correction.
  expect(messages.sent).toHaveLength(2);
  expect(updateStudentForbidWordsState).toHaveBeenCalledOnce();
  leave();
});

test('an order that has gone out late is said again: receivers may have dropped it for a newer one', async () => {
  vi.useFakeTimers();
  const updateStudentForbidWordsState = async () => ({});
  const getUserList = async () => listOf([member('lu_1', { is_forbid_words: 1 })]);
  const { enter, messages } = openClass({
    services: { courseManage: { updateStudentForbidWordsState, getUserList } },
  });
  useUsersModule().commit('initUsers', { lu_1: member('lu_1') });
  const { leave } = enter(useMuteMessages);
  // The time is taken now, but success is emitted five seconds later, which makes the order a late
  // one.
  const id = `me-${messageTime()}-1`;
  await vi.advanceTimersByTimeAsync(5000);
  // Emitted by hand without sending, so `sent` holds just the repetition: kind 4 with flag 1.
  messages.emit('sendCustomSuccess-4', { type: 4, id, data: { userId: 'lu_1', flag: 1 } });
  await vi.advanceTimersByTimeAsync(3000);
  expect(messages.sent.map(({ type, data }) => [type, data.flag])).toEqual([[4, 1]]);
  leave();
});

/**
 * Leaves open whether the server has carried out the request, unlike a refusal.
 */
const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });

// Both rows settle the first request after ten seconds, one with a failure and one with success;
// neither may undo the colleague's order.
test.each([
  ['is lost', () => Promise.reject(silence)],
  ['comes late', async () => ({})],
])('what a colleague has ordered meanwhile stays when the own answer %s', async (_what, answer) => {
  vi.useFakeTimers();
  const answerLate = () => new Promise((done) => setTimeout(done, 10_000)).then(answer);
  // Only the first request is slow. A wrongful second one would succeed at once and show up in the
  // call count.
  const updateStudentForbidWordsState = vi.fn().mockImplementationOnce(answerLate).mockResolvedValue({});
  const getEntryInfo = async () => ({ self: { global_forbid_words: 0 } });
  const { enter, messages } = openClass({
    services: { courseManage: { updateStudentForbidWordsState }, user: { getEntryInfo } },
  });
  const { changeForAll, leave } = enter(useMuteMessages);
  // Not awaited: the promise depends on fake time, which moves only in the lines below.
  void changeForAll({ flag: true });
  await vi.advanceTimersByTimeAsync(5000);
  // The order of events is what counts: the own request starts at 0 s, the colleague unmutes at 5
  // s, the own answer is due at 10 s, and the clock stops at 20 s.
  messages.receive(26, { flag: false }, 'colleague');
  await vi.advanceTimersByTimeAsync(15_000);
  expect(updateStudentForbidWordsState).toHaveBeenCalledOnce();
  expect(useClassGlobalModule().getIsGlobalForbidWords).toBe(false);
  leave();
});

test('of two presses the server has taken the first, without an answer, and refuses the second: the class is told', async () => {
  vi.useFakeTimers();
  const late = () => new Promise((_done, fail) => setTimeout(() => fail(silence), 10_000));
  // The first press fails without an answer at 10 s, while the second, made at 3 s, is refused at
  // once.
  const updateStudentForbidWordsState = vi.fn().mockImplementationOnce(late).mockRejectedValue({ msg: 'No' });
  // Shows that the first press did take effect, so the refusal of the second must not leave the
  // class untold.
  const getEntryInfo = async () => ({ self: { global_forbid_words: 1 } });
  const { enter, messages } = openClass({
    services: { courseManage: { updateStudentForbidWordsState }, user: { getEntryInfo } },
  });
  const { changeForAll, leave } = enter(useMuteMessages);
  void changeForAll({ flag: true });
  await vi.advanceTimersByTimeAsync(3000);
  void changeForAll({ flag: true });
  await vi.advanceTimersByTimeAsync(15_000);
  // Other messages may have gone out too; one that mutes everybody has to be among them.
  expect(messages.sent.map(({ type, data }) => [type, data.flag])).toContainEqual([26, true]);
  expect(useClassGlobalModule().getIsGlobalForbidWords).toBe(true);
  leave();
});

test('the class is muted though the answer was lost, and is told again until it hears of it', async () => {
  vi.useFakeTimers();
  // The first request loses its answer and later ones succeed, while the entry info already
  // reports the class as muted.
  const services = {
    courseManage: {
      updateStudentForbidWordsState: vi.fn().mockRejectedValueOnce(silence).mockResolvedValue({}),
    },
    user: { getEntryInfo: async () => ({ self: { global_forbid_words: 1 } }) },
  };
  const { enter, messages } = openClass({ services });
  const { changeForAll, leave } = enter(useMuteMessages);
  // Sending fails from here on, yet `sent` still counts the attempt.
  messages.outcome = 'Fail';
  void changeForAll({ flag: true });
  await vi.advanceTimersByTimeAsync(1000);
  expect(messages.sent).toHaveLength(1);
  messages.outcome = 'Success';
  await vi.advanceTimersByTimeAsync(10_000);
  // One failed attempt and one that got through: the repetition ends with the first success.
  expect(messages.sent).toHaveLength(2);
  expect(useClassGlobalModule().getIsGlobalForbidWords).toBe(true);
  leave();
});
