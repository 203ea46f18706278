// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { refusal, type Answers } from '@foundation/testing/page-stage';
import { useForbidListModule } from '../../store';
import { openLive, OWN_ID, type FakeIm } from '../../testing/open-live';
import { LiveModeration } from './moderation';

const SHOP = '/_alive/client/';
const author = { id: 'u_viewer', name: 'Li' };
let im: FakeIm;
/** What the teacher learns, in order. */
let reports: unknown[];
/**
 * Answers the question put to the teacher: yes by default, so that only the test about a refusal
 * has to change it.
 */
const isConfirmed = vi.fn(async () => true);

/**
 * Builds a moderation on a fake server that remembers its mutes: `forbid_user` adds the id and
 * `alive_student_list` returns it, so a list loaded after a mute agrees with it. A test's own
 * `answers` are spread last and replace these. `im` and `reports` are set anew with each call.
 */
function open(answers?: Answers): LiveModeration {
  const muted = new Set<string>();
  const live = openLive({
    answers: {
      [`${SHOP}forbid_user`]: (fields) => void muted.add(fields['buz_data[user_id]']!),
      [`${SHOP}alive_student_list`]: () => ({ list: [...muted].map((user_id) => ({ user_id })) }),
      ...answers,
    },
  });
  im = live.im;
  reports = [];
  const moderation = new LiveModeration(live.services.quorvoTim, { isConfirmed, dismissConfirm() {} });
  for (const event of ['muted', 'unmuted'] as const) moderation.on(event, () => reports.push(event));
  moderation.on('failed', (order) => reports.push(`${order} failed`));
  return moderation;
}

// Each row gives a title, the server's answers, the action, what the room is told and what the
// teacher learns. A refused order tells the room nothing, and a successful recall brings the
// teacher no report.
test.each<[string, Answers, (moderation: LiveModeration) => Promise<void>, string[], string[]]>([
  ['a viewer is muted', {}, (one) => one.mute(author), ['all: forbidUserInfo'], ['muted']],
  ['a refused mute', { [`${SHOP}forbid_user`]: refuse }, (one) => one.mute(author), [], ['mute failed']],
  [
    'a viewer may write again',
    { [`${SHOP}allowUserInfo`]: () => ({ res: 1 }) },
    unmute,
    ['all: cancelForbidUser'],
    ['unmuted'],
  ],
  [
    'an unmute without effect',
    { [`${SHOP}allowUserInfo`]: () => ({ res: 0 }) },
    unmute,
    [],
    ['unmute failed'],
  ],
  ['a message goes', {}, (one) => one.recall('c', author.id), ['all: deleteMineMsg'], []],
  [
    'a refused recall',
    { [`${SHOP}recall_msg`]: refuse },
    (one) => one.recall('c', OWN_ID),
    [],
    ['recall failed'],
  ],
])('%s: everybody is told what the server has done', async (_what, answers, act, expected, reported) => {
  await act(open(answers));
  await vi.waitFor(() => expect(im.told).toEqual(expected));
  expect(reports).toEqual(reported);
});

function refuse(): never {
  throw refusal(5, 'Not here');
}
function unmute(moderation: LiveModeration) {
  return moderation.unmute(author);
}

test('nothing happens without the teacher’s yes', async () => {
  // Holds for one question only; after that the mock says yes again.
  isConfirmed.mockResolvedValueOnce(false);
  const moderation = open();
  await moderation.mute(author);
  expect(im.told).toEqual([]);
});

test('who is muted follows the messages of all teachers', () => {
  open();
  im.emit('forbid_user_info', { user_id: 'u_viewer' });
  expect(useForbidListModule().getIfForbid('u_viewer')).toBe(true);
  im.emit('cancel_forbid_user', { user_id: 'u_viewer' });
  expect(useForbidListModule().getIfForbid('u_viewer')).toBe(false);
});

test('a mute that is told late, when another teacher has undone it already, doesn’t last', async () => {
  // The server's list is empty from the start, unlike the default one, so the mute set by the
  // event has to give way once that list is loaded.
  open({ [`${SHOP}alive_student_list`]: () => ({ list: [], count: 0 }) });
  im.emit('forbid_user_info', { user_id: 'u_viewer' });
  await vi.waitFor(() => expect(useForbidListModule().getIfForbid('u_viewer')).toBe(false));
});

test('of two lists of the muted the one that was asked for last counts', async () => {
  const answers: (() => void)[] = [];
  const lists = [[{ user_id: 'u_viewer' }], []];
  const moderation = open({
    // The list is picked when the request comes, but the answer is held back until the test
    // releases it. The first request thus gets the viewer and the second an empty list, whatever
    // the order of the answers.
    [`${SHOP}alive_student_list`]: () => {
      const list = lists.shift();
      return new Promise<object>((resolve) => answers.push(() => resolve({ list })));
    },
  });
  const looks = [moderation.refreshMuted(), moderation.refreshMuted()];
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  // The newer, empty list arrives first and the older one with the viewer last. If the last
  // arrival counted, the viewer would end up muted.
  answers[1]!();
  await looks[1];
  answers[0]!();
  await looks[0];
  expect(useForbidListModule().getIfForbid('u_viewer')).toBe(false);
});
