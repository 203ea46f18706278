// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { SILENCE } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import type { OnlineUser } from '../../records';
import { usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { LIVE, openLive, OWN_ID, teacher } from '../../testing/open-live';
import { useLayout } from './use-layout';

const PICTURE = 'https://shop.test/1.jpg';
/**
 * Shared by the tests and cleared after each one, so a count of 1 means that this test's save
 * closed the dialog.
 */
const close = vi.fn();
const send = vi.fn(async () => {});
/**
 * While it is true the stored background can't be read. Nothing resets it between tests, so each
 * one sets it first.
 */
let isDown: boolean;
/**
 * What background_info answers. The save below replaces it before its own answer gets lost, so
 * reading it again finds the new colour.
 */
let stored: object;
let refuseFirst: (reason: Error) => void;

function open(users?: OnlineUser[]) {
  stored = { background_color: [], background_image: { background_value: PICTURE, state: 2 } };
  const answers = {
    [`${LIVE}v2/room_info`]: () => ({ push_state: 1 }),
    [`${LIVE}background_info`]() {
      if (isDown) throw SILENCE;
      return stored;
    },
    /** The server takes it, and its answer is lost. */
    [`${LIVE}background_save`](fields: Record<string, string>) {
      const background_value = fields['background_value[background_color]'];
      stored = { background_color: { background_value, state: 2 }, background_image: [] };
      throw SILENCE;
    },
  };
  const live = openLive({ answers, users, services: { layouts: { send } } });
  // Counts as being in class, which spares save the question about another teacher's live. The
  // test of that question sets it back to 0, and push_state 1 then brings up the dialog.
  usePublicClassStore().lessonState = 1;
  return {
    ...live,
    ...live.enter(() => useLayout(close)),
    saved: () => live.asked(`${LIVE}background_save`),
  };
}
afterEach(() => {
  toast.closeAll();
  close.mockClear();
});

test('a new layout leaves the background alone, which another teacher may have changed', async () => {
  isDown = false;
  const { template, save, saved } = open();
  template.value = 3;
  await save();
  // No request to save a background went out, because change was not called.
  expect([useStatusBarModule().positionTemplate, saved(), close.mock.calls.length]).toEqual([3, [], 1]);
});

test('whoever looks on is told that his layout waits', async () => {
  isDown = false;
  const { template, save } = open([teacher('u_2')]);
  template.value = 3;
  await save();
  expect(document.body.textContent).toContain('开播后生效');
});

test.each([
  ['at once', [teacher(OWN_ID)], '布局将立即生效'],
  ['later, as he isn’t on stage', [teacher('u_2')], '布局在你上台后生效'],
])(
  'who changes the picture of somebody’s live reads that his layout counts %s',
  async (_when, users, words) => {
    isDown = false;
    const { template, change, save } = open(users);
    usePublicClassStore().lessonState = 0;
    template.value = 3;
    change({ type: 'color', colorVal: '#ffffff' });
    // Not awaited: save stands still until the confirmation is answered, and nobody answers it
    // here.
    void save();
    await vi.waitFor(() => expect(document.querySelector('.dialog-frame')?.textContent).toContain(words));
    document.body.innerHTML = '';
  },
);

test('a layout that is refused late leaves the one alone that was saved after it', async () => {
  isDown = false;
  const { enter, template, save } = open();
  // Keeps the first request open and stores its reject function, so the test decides when the
  // refusal arrives.
  send.mockImplementationOnce(() => new Promise((_, refuse) => (refuseFirst = refuse)));
  template.value = 1;
  const first = save();
  // A second instance stands for the dialog opened again. It has its own isSaving, so the first
  // save, still running, doesn't block it.
  const next = enter(() => useLayout(close));
  next.template.value = 2;
  await next.save();
  refuseFirst(new Error('Refused'));
  await first;
  // The first save would put back the position from before 1 was chosen. It must not, since the
  // second save has begun and placed 2.
  expect(useStatusBarModule().positionTemplate).toBe(2);
});

test('a colour is saved once the stored picture is known, which would be lost otherwise', async () => {
  isDown = true;
  const { change, save, saved } = open();
  change({ type: 'color', colorVal: '#ffffff' });
  await save();
  // The first save tries to load the background again, fails, and stops before anything is sent;
  // the dialog stays open.
  expect([saved(), close.mock.calls.length]).toEqual([[], 0]);
  isDown = false;
  await save();
  expect(saved()).toMatchObject([
    { 'background_value[background_color]': '16777215', 'background_value[background_image]': PICTURE },
  ]);
  // Its lost answer is no refusal.
  expect([useRoomModule().finalType.colorVal, close.mock.calls.length]).toEqual(['#ffffff', 1]);
});
