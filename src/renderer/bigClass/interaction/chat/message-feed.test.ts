// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiscussMessage } from '@classroom/chat';
import { ChatMessageStates } from '@classroom/constants';
import { useClassGlobalModule, useStudentModule, useUsersModule } from '@classroom/store';
import { openClass } from '../../testing/open-class';
import { useMessageFeed } from './use-message-feed';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Any number will do: it ties the window in the settings to the messages picked out below.
 */
const DISCUSSION = 9;

/**
 * Opens a class with the feed running in it. `message` replaces parts of the message service, such
 * as the history; `passedOn` lets five seconds go by, so that waiting messages are sent, and
 * returns what reached the discussion window.
 */
function enterFeed(message = {}) {
  const settings = { currentWindowIds: { bigClassInteraction: DISCUSSION } };
  const { services, shell, enter } = openClass({ services: { message }, shell: { settings } });
  const { leave } = enter(useMessageFeed);
  const passedOn = () => {
    vi.advanceTimersByTime(5000);
    return shell.sent
      .filter(({ to }) => to === DISCUSSION)
      .map(({ values }) => (values[0] as { payload: DiscussMessage }).payload);
  };
  const { quorvoMsg, quorvoTim } = services;
  return { quorvoMsg, quorvoTim, passedOn, leave };
}

// The loop writes one line fewer than `lines`, then come the teacher's and a last one: 19 gives 18
// + 2 = 20 and 60 gives 61. In the flood just the teacher's line remains.
test.each([
  { what: 'a few lines of students', lines: 19, isBack: false, shown: 20 },
  { what: 'what students wrote during a break', lines: 60, isBack: true, shown: 61 },
  { what: 'of a flood nothing but the words of the teacher', lines: 60, isBack: false, shown: 1 },
])('muting everybody leaves $what', ({ lines, isBack, shown }) => {
  const { quorvoMsg, quorvoTim, passedOn, leave } = enterFeed();
  const users = { lt_1: { user_id: 'lt_1', role: 0 }, lu_2: { user_id: 'lu_2', role: 1 } };
  useUsersModule().commit('initUsers', users as never);
  quorvoTim.emit('connection', true);
  // Without this wait the lines come right after the connection, as they do when a break is caught
  // up on; eleven seconds later the same number counts as a flood.
  if (!isBack) vi.advanceTimersByTime(11_000);
  const write = (realId: string, userId: string) =>
    quorvoMsg.emit('getTextMsg', { type: 1, realId, userId, content: '1<2' });
  for (let line = 1; line < lines; line += 1) write(String(line), 'lu_2');
  write('teacher', 'lt_1');
  write('last', 'lu_2');
  // Muting comes while the lines are still waiting to be passed on, which is the moment under
  // test.
  useClassGlobalModule().commit('setGlobalForbidWords', true);
  const messages = passedOn();
  expect(messages).toHaveLength(shown);
  // Shows that the teacher's line survives in each case, and that its content arrives escaped.
  expect(messages).toContainEqual(expect.objectContaining({ realId: 'teacher', content: '1&lt;2' }));
  // The unread list has to shrink along with the messages, or it would count lines that nobody can
  // see.
  expect(useStudentModule().unReadCommentList).toHaveLength(shown);
  leave();
});

test('only its author recalls a message, before and after it was passed on', () => {
  const { quorvoMsg, passedOn, leave } = enterFeed();
  const chat = useStudentModule();
  // The data names 'lu_2' each time, while the last argument is the member who really sends the
  // recall. A recall must go by the latter.
  const recall = (realId: string, userId: string) =>
    quorvoMsg.receive(3, { realId, userId: 'lu_2', msgId: '' }, userId);
  for (const realId of ['1', '2']) {
    quorvoMsg.emit('getTextMsg', { type: 1, realId, userId: 'lu_2', content: 'Hello' });
  }
  recall('1', 'lu_3');
  recall('2', 'lu_2');
  // '2' was recalled by its author while it waited and is not passed on; the attempt of 'lu_3' on
  // '1' had no effect.
  expect(passedOn()).toMatchObject([{ realId: '1' }]);
  // The same rule once the message is out: the stranger's recall leaves it unread, the author's
  // removes it.
  recall('1', 'lu_3');
  expect(chat.unReadCommentList).toEqual(['1']);
  recall('1', 'lu_2');
  expect(chat.unReadCommentList).toEqual([]);
  leave();
});

test('a message whose fields are no texts is still passed on, in texts', () => {
  const { quorvoMsg, passedOn, leave } = enterFeed();
  const item = { type: 100, content: 'Hello', name: '' };
  // Each field has a wrong type of another sort: a number, lists, null and an object.
  const data = { content: 5, srcId: [1], srcContent: [item], srcUserName: null, allContent: { a: 1 } };
  quorvoMsg.emit('getCustomMsg-27', { type: 27, realId: '1', userId: 'lu_2', data });
  // The number and the lists arrive as their JSON text, and null as an empty text.
  expect(passedOn()).toMatchObject([
    {
      content: '5',
      srcId: '[1]',
      srcContent: JSON.stringify([item]),
      srcUserName: '',
      data: { allContent: '{"a":1}' },
    },
  ]);
  leave();
});

test('a message that its author had to send again is no failure here', () => {
  const { quorvoMsg, passedOn, leave } = enterFeed();
  const state = ChatMessageStates.FAILED;
  // The state describes the sender's own attempts; here the message has arrived, so it must start
  // as INITIAL.
  quorvoMsg.emit('getTextMsg', { type: 1, realId: '1', userId: 'lu_2', content: 'Hello', state });
  expect(passedOn()).toMatchObject([{ state: ChatMessageStates.INITIAL }]);
  leave();
});

test('what others wrote or took back during a long disconnect is known after it', async () => {
  // Newest first, as the history returns them. 'gone' is missing, which stands for a message that
  // was taken back.
  const stored = ['5', '4', '3', '2', '1'].map((id) => ({
    id: `1001-lu_2-${id}`,
    userId: 'lu_2',
    content: id,
  }));
  // Gives pages of two, beginning after the given id. With no id findIndex gives -1, so the start
  // is 0 and the newest come first; after '4' follow '3' and '2'.
  const getHistoryMessage = vi.fn(async ({ msgId }: { msgId?: string }) => {
    const start = stored.findIndex(({ id }) => id === msgId) + 1;
    return { list: stored.slice(start, start + 2) };
  });
  const { quorvoMsg, passedOn, leave } = enterFeed({ getHistoryMessage });
  const hear = (realId: string) =>
    quorvoMsg.emit('getTextMsg', { type: 1, realId, userId: 'lu_2', content: realId });
  // The first request fails, so the feed has to ask again to pass this test.
  getHistoryMessage.mockRejectedValueOnce(new Error('Busy'));
  quorvoMsg.emit('txim-init', true);
  ['2', 'gone'].forEach(hear);
  quorvoMsg.emit('txim-init', false);
  hear('5');
  // Neither the first connection nor its loss asks for the history; coming back does.
  expect(getHistoryMessage).not.toHaveBeenCalled();
  quorvoMsg.emit('txim-init', true);
  await vi.advanceTimersByTimeAsync(10_000);
  // Messages heard directly come first, then '3' and '4' from the history, oldest first. '1' is
  // older than the first one heard and stays out.
  expect(passedOn().map(({ realId }) => realId)).toEqual(['2', 'gone', '5', '3', '4']);
  // Its author has taken one back meanwhile.
  await vi.advanceTimersByTimeAsync(15_000);
  // 'gone' had been passed on but is not in the history, so it leaves the unread list.
  expect(useStudentModule().unReadCommentList).toEqual(['2', '5', '3', '4']);
  leave();
});

test('an own message that goes out after a break hides nothing of what the others wrote, and stands after it', async () => {
  // Newest first again, with the own message on top because it reached the server after the break.
  const stored = [
    { id: '1001-me-own', userId: 'me' },
    { id: '1001-lu_2-2', userId: 'lu_2' },
    { id: '1001-lu_2-1', userId: 'lu_2' },
  ];
  const { quorvoMsg, passedOn, leave } = enterFeed({ getHistoryMessage: async () => ({ list: stored }) });
  const chat = useStudentModule();
  quorvoMsg.emit('txim-init', true);
  quorvoMsg.emit('getTextMsg', { type: 1, realId: '1', userId: 'lu_2', content: '' });
  const own = { id: '', nick: '', avatar: '', content: '', type: 1 } as const;
  const state = ChatMessageStates.MSG_IMAGE_SENDING_STATUS;
  // The own message is known here before the break and is still being sent. Finding it in the
  // history must not be taken as a sign that everything older is known, or '2' would be missed.
  chat.commit('pushNewDisMsg', { ...own, realId: 'own', userId: 'me', state });
  quorvoMsg.emit('txim-init', false);
  const order = vi.spyOn(chat, 'commit');
  quorvoMsg.emit('txim-init', true);
  await vi.advanceTimersByTimeAsync(1000);
  // '2' is found although it stands behind the own message, which is not passed on a second time.
  expect(passedOn().map(({ realId }) => realId)).toEqual(['1', '2']);
  // The final order follows the history from old to new, so the own message moves behind '2',
  // which was added after it.
  expect(order.mock.lastCall).toEqual(['orderMessages', ['1', '2', 'own']]);
  leave();
});
