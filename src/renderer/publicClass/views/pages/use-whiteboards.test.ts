// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { reactive } from 'vue';
import { isConfirmed, toast } from '@foundation/ui';
import { useMulTeachersModule, usePublicClassStore, useRoomModule } from '../../store';
import { openLive, OWN_ID, teacher } from '../../testing/open-live';
import { useWhiteboards } from './use-whiteboards';

// The rest of the module stays real. Questions are answered with yes unless a test says otherwise,
// and toasts are recorded instead of shown.
vi.mock('@foundation/ui', async (load) => ({
  ...(await load<object>()),
  isConfirmed: vi.fn(async () => true),
  toast: { error: vi.fn(), warning: vi.fn() },
}));

/**
 * The tests remove `PAGES[1]`, because `remove` leaves the page at place 0 alone.
 */
const PAGES = ['#DEFAULT', '2#DEFAULT', '3#DEFAULT'];
/**
 * `open` makes this the very array in which the messages to the others are recorded, so service
 * calls and messages stand in one list and their order can be checked.
 */
let done: string[];

/** `userId` shows that page, counted from 0. */
function show(index: number, activeUserId: string): void {
  // The second user is the stream of the whiteboard; `activePage` counts from 1, hence `index +
  // 1`.
  useMulTeachersModule().setOnlineUsers([teacher(activeUserId), teacher('board', { user_type: 1 })]);
  const use = { active: 1, activePage: index + 1, activeUserId, activeUserName: 'Li' };
  useMulTeachersModule().setUsingWhiteboard(use);
}

/**
 * With `isEndRefused` the call of `end` is recorded but changes nothing, as if the viewers still
 * had the page.
 */
function open(pages = PAGES, isEndRefused = false) {
  const live = openLive({
    services: {
      board: {
        shown: reactive({ whiteboards: pages }),
        board: { deleteBoard: (page) => void done.push(`delete ${page}`) },
        addPage: () => (done.push('add'), ''),
      },
      presentation: {
        // `mayInterrupt` therefore agrees at once, and every recorded question comes from
        // elsewhere.
        isInterrupting: () => false,
        showWhiteboard: async (page) => void done.push(`show ${page}`),
        async end() {
          done.push('end');
          // Without the stream of the whiteboard nobody shows a page any more, which is what
          // `remove` checks after `end` before it deletes.
          if (!isEndRefused) useMulTeachersModule().setOnlineUsers([]);
        },
      },
    },
  });
  done = live.im.told;
  return live.enter(useWhiteboards);
}

// Clears the recorded calls but keeps the answer yes of `isConfirmed`.
afterEach(() => void vi.clearAllMocks());

// The number is the page on show, while the page at index 1 is removed each time: with 2 on show
// it is idle, with 1 it is the shown one. 'deleteBoard' is the message to the others, and it must
// come after the deletion.
test.each<[string, number, string, boolean, string[]]>([
  ['an idle page goes alone', 2, OWN_ID, false, ['delete 2#DEFAULT', 'deleteBoard']],
  ['a shown page leaves the picture first', 1, OWN_ID, false, ['end', 'delete 2#DEFAULT', 'deleteBoard']],
  ['a page that the viewers still see stays', 1, OWN_ID, true, ['end']],
  ['a page that another teacher shows stays', 1, 'u_other', false, []],
])('%s', async (_what, index, userId, isEndRefused, expected) => {
  const { remove } = open(PAGES, isEndRefused);
  show(index, userId);
  await remove(PAGES[1]!);
  expect(done).toEqual(expected);
});

test('a page that a colleague shows while the teacher is asked stays', async () => {
  const { remove } = open();
  useRoomModule().setRoomInfo({ is_round_table_on: 1 });
  // The colleague shows the page before the question resolves. `remove` found no presenter before
  // it and 'u_other' after it, so the yes doesn't cover this page and only a notice follows.
  vi.mocked(isConfirmed).mockImplementationOnce(async () => (show(1, 'u_other'), true));
  await remove(PAGES[1]!);
  expect(done).toEqual([]);
});

test('at most 20 pages, and none while somebody on stage shows courseware', async () => {
  // Exactly 20 pages already count as full, since the limit is compared with `>=`.
  await open(Array.from({ length: 20 }, (_, index) => `${index}#DEFAULT`)).add();
  expect([done, vi.mocked(toast.error).mock.calls]).toEqual([[], [['画板已达上限无法添加']]]);
  const { add } = open();
  await add();
  expect(done).toEqual(['add']);
  // The record alone doesn't stop a new page: 'u_other' is not online yet. Once that teacher is on
  // stage, the same record does, and without a question.
  usePublicClassStore().coursewareListUsing = [{ file_id: 'm_1', active_user_id: 'u_other' }] as never;
  await add();
  expect(done).toEqual(['add', 'add']);
  useMulTeachersModule().setOnlineUsers([teacher('u_other')]);
  await add();
  expect([done, vi.mocked(isConfirmed).mock.calls]).toEqual([['add', 'add'], []]);
});

test('before the start a page is shown only where this teacher shows the whiteboard already', async () => {
  const { add } = open();
  // A pause has left it in the viewers’ picture.
  useMulTeachersModule().boardId = 'board';
  // The stream of the whiteboard is on stage, but nobody is recorded as showing a page, so the new
  // page is added without being shown.
  useMulTeachersModule().setOnlineUsers([teacher('board', { user_type: 1 })]);
  await add();
  expect(done).toEqual(['add']);
  show(0, OWN_ID);
  await add();
  // While the live is pushed, a whiteboard on stage is enough, whoever shows it; before, it had to
  // be this teacher's own.
  useRoomModule().setRoomInfo({ push_state: 1 });
  show(0, 'u_other');
  await add();
  expect(done).toEqual(['add', 'show new', 'show new']);
});
