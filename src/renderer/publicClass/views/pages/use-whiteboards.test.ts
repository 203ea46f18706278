// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { reactive } from 'vue';
import { isConfirmed, toast } from '@foundation/ui';
import { useMulTeachersModule, usePublicClassStore } from '../../store';
import { openLive, OWN_ID } from '../../testing/open-live';
import { useWhiteboards } from './use-whiteboards';

vi.mock('@foundation/ui', async (load) => ({
  ...(await load<object>()),
  isConfirmed: vi.fn(async () => true),
  toast: { error: vi.fn(), warning: vi.fn() },
}));

const PAGES = ['#DEFAULT', '2#DEFAULT', '3#DEFAULT'];
let done: string[];

/** `shown`: who shows which page, counted from 1. */
function open(shown?: { page: number; by: string }, { pages = PAGES, endsWell = true } = {}) {
  const live = openLive({
    services: {
      board: {
        shown: reactive({ whiteboards: pages }),
        board: { deleteBoard: (page) => void done.push(`delete ${page}`) },
        addPage: () => done.push('add'),
      },
      presentation: {
        showWhiteboard: async (page) => void done.push(`show ${page}`),
        end: async () => (done.push('end'), endsWell),
      },
    },
  });
  done = live.im.told;
  if (shown) {
    const use = { active: 1, activePage: shown.page, activeUserId: shown.by, activeUserName: 'Li' };
    useMulTeachersModule().setUsingWhiteboard(use);
  }
  return live.enter(useWhiteboards);
}

afterEach(() => void vi.clearAllMocks());

test.each([
  ['an idle page goes alone', { page: 3, by: OWN_ID }, {}, ['delete 2#DEFAULT', 'deleteBoard']],
  [
    'a shown page leaves the picture first',
    { page: 2, by: OWN_ID },
    {},
    ['end', 'delete 2#DEFAULT', 'deleteBoard'],
  ],
  ['a page that the viewers still see stays', { page: 2, by: OWN_ID }, { endsWell: false }, ['end']],
  ['a page that another teacher shows stays', { page: 2, by: 'u_other' }, {}, []],
])('%s', async (_what, shown, options, expected) => {
  await open(shown, options).remove(PAGES[1]!);
  expect(done).toEqual(expected);
});

test('at most 20 pages, and none while courseware is shown', async () => {
  await open(undefined, { pages: Array.from({ length: 20 }, (_, index) => `${index}#DEFAULT`) }).add();
  expect([done, vi.mocked(toast.error).mock.calls]).toEqual([[], [['画板已达上限无法添加']]]);
  const { add } = open();
  await add();
  expect(done).toEqual(['add']);
  usePublicClassStore().coursewareListUsing = [{ file_id: 'm_1', active_user_id: 'u_other' }] as never;
  await add();
  expect([done, vi.mocked(isConfirmed).mock.calls]).toEqual([['add'], []]);
});
