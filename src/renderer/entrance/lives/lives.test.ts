// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LiveRecord } from '@common/records';
import type { SettingsRecord } from '@common/settings';
import { toast } from '@foundation/ui';
import { refusal, SILENCE, startEntrance, type Answers } from '../testing/entrance';
import { liveRecord } from '../testing/records';
import { useDataReport } from './use-data-report';
import { useInvitation } from './use-invitation';
import { useLiveEnter } from './use-live-enter';
import { useLiveList } from './use-live-list';

/**
 * These paths select the prepared answers in `startEntrance` and the requests that `asked` gives
 * back.
 */
const LIST = '/_live_client_sever/_live_client/get_alive_lists';
const INVITATION = '/_alive/client/client_become_teacher';
const REPORT = '/_alive/pc_teacher/get_teacher_data_report';
const SWITCHES = '/_alive/client/is_in_special_menu';

let copied = '';
/**
 * A clipboard in memory: tests put a text into `copied` before the call and read there what the
 * code left behind.
 */
const clipboard = {
  readText: async () => copied,
  writeText: async (text: string) => void (copied = text),
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(navigator, 'clipboard', 'get').mockReturnValue(clipboard as unknown as Clipboard);
  copied = '';
});
afterEach(async () => {
  toast.closeAll();
  // Long enough to give up on a window that never comes.
  await vi.advanceTimersByTimeAsync(40_000);
  // Real timers return only now, for the advance above needs the fake clock.
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});
/**
 * Even `wait()` with no time is useful: it lets pending promises settle and runs timers that are
 * already due.
 */
const wait = (time = 0) => vi.advanceTimersByTimeAsync(time);

test('the list follows typing after a pause and drops answers that come late', async () => {
  const { enter, asked } = startEntrance(
    {
      // The unfiltered answer takes 2000 ms and a search 100 ms, so the older request is answered
      // last. "op" is replaced after 700 ms, within the pause of 750, and is never asked for.
      // "open" is asked for at about 1450 ms and answered at 1550; the first answer at 2000 must
      // not overwrite it.
      [LIST]: async (fields) => {
        const title = fields['buz_data[title]']!;
        await new Promise((resolve) => setTimeout(resolve, title ? 100 : 2000));
        return { total: 13, lists: [liveRecord({ title }), liveRecord({ alive_id: 'live_2' })] };
      },
    },
    { public_class_enter_arr: ['u_t1&live_2'] },
  );
  const list = enter(useLiveList);
  list.refresh();
  list.typed.value = 'op';
  await wait(700);
  list.typed.value = 'open';
  await wait(5000);
  expect(asked(LIST).map((fields) => fields['buz_data[title]'])).toEqual(['', 'open']);
  // The stored key "u_t1&live_2" joins user and live, so only the second entry counts as entered.
  expect(list.lives.value).toMatchObject([
    { title: 'open', isEnter: false },
    { alive_id: 'live_2', isEnter: true },
  ]);
});

test('a page that fails leaves the old one, a list that fails says so and recovers', async () => {
  let isDown = false;
  const answer = () => (isDown ? Promise.reject(SILENCE) : { total: 13, lists: [liveRecord()] });
  const { enter } = startEntrance({ [LIST]: answer });
  const list = enter(useLiveList);
  await list.handlePageChange(1);
  isDown = true;
  await list.handlePageChange(2);
  // Page 2 was wanted while page 1 is shown, so the old entries stay, the page number doesn't move
  // and the failure goes to a toast instead of the list.
  expect([list.page.value, list.lives.value.length, list.failure.value]).toEqual([1, 1, '']);

  // A changed filter asks for page 1 again. If that fails, the old entries are removed, since they
  // belong to another filter, and the failure text stays.
  list.lessonState.value = 1;
  await wait();
  expect([list.lives.value.length, list.failure.value]).toEqual([0, '网络异常，请检查网络']);
  isDown = false;
  // Nothing is called here: the list has to recover by itself within this time.
  await wait(10_000);
  expect([list.lives.value.length, list.failure.value]).toEqual([1, '']);
});

test('the shown page is loaded again when the computer wakes', async () => {
  let state: LiveRecord['state'] = 1;
  const { enter, shell } = startEntrance({
    // The id carries the page that was asked for, so "live_2" below proves that page 2 was loaded
    // again and not page 1; the new state proves that the entry is fresh.
    [LIST]: (fields) => ({
      total: 13,
      lists: [liveRecord({ state, alive_id: `live_${fields['buz_data[page]']}` })],
    }),
  });
  const list = enter(useLiveList);
  await list.handlePageChange(2);
  state = 2;
  shell.receive('screenReload');
  await wait();
  expect(list.lives.value).toMatchObject([{ alive_id: 'live_2', state: 2 }]);
});

// The last column is "room" for a window, "code" for the mini program popup, or else the text of
// the notice. The ended live has both states set to 2 and still expects the first notice, because
// `alive_state` is checked before `state`.
test.each<[string, Partial<LiveRecord>, 'room' | 'code' | string]>([
  ['a live', {}, 'room'],
  ['a vertical live of an enterprise', { alive_mode: 1, live_type: 1 }, 'room'],
  ['a vertical live of a shop', { alive_mode: 1 }, 'code'],
  ['a live that has ended', { alive_state: 2, state: 2 }, '直播已结束'],
  ['a live that ended without a replay', { state: 2 }, '暂无回放视频'],
])('entering %s', async (_name, fields, outcome) => {
  const { enter, shell } = startEntrance();
  const { enterLiving, popupItem } = enter(useLiveEnter);
  void enterLiving(liveRecord(fields));
  await wait(1000);
  const isRoom = outcome === 'room';
  expect(shell.sent.some(({ channel }) => channel === 'createPublicClass')).toBe(isRoom);
  // An empty object matches any settings, so this line only tests the cases that open a room.
  expect(shell.settings).toMatchObject(isRoom ? { role: 0, real_user_id: 'u_t1' } : {});
  // A live is marked as entered only when its room opens; the popup and the notices leave no mark.
  expect(shell.settings.public_class_enter_arr).toEqual(isRoom ? ['u_t1&live_1'] : undefined);
  expect(popupItem.value !== undefined).toBe(outcome === 'code');
  if (!isRoom && outcome !== 'code') expect(document.body.textContent).toContain(outcome);
});

test('a second press while a live opens changes nothing', async () => {
  const { enter, shell } = startEntrance();
  const { enterLiving } = enter(useLiveEnter);
  void enterLiving(liveRecord());
  // The first call sets `enteringId` before its first await, so this one already finds it and
  // returns. It is silent because only an invited entry gets a notice there.
  void enterLiving(liveRecord({ alive_id: 'live_2' }));
  await wait(1000);
  expect(shell.sent.filter(({ channel }) => channel === 'createPublicClass')).toHaveLength(1);
  expect(shell.settings.public_class_alive_id).toBe('live_1');
  expect(document.querySelector('.toast')).toBeNull();
});

const TEXT = 'Come: quorvo-ilc://?privateKey=a%20b&x=1 see you';

// Columns: name, stored settings, clipboard before, key sent to the server, clipboard after. A
// stored link wins, so the clipboard keeps its text. A copied invitation is wiped once its key is
// found. A text with the mark but no key fails before the wipe, and one without the mark is
// ignored silently.
test.each<[string, Partial<SettingsRecord>, string, string | undefined, string]>([
  ['a link that was opened before', { privateKey: 'stored' }, TEXT, 'stored', TEXT],
  ['a copied text', {}, TEXT, 'a b', ''],
  ['a copied text without a key', {}, 'about quorvo-ilc', undefined, 'about quorvo-ilc'],
  ['nothing', {}, 'notes', undefined, 'notes'],
])('an invitation from %s', async (name, settings, text, key, left) => {
  copied = text;
  const { enter, asked, shell } = startEntrance({ [INVITATION]: () => liveRecord() }, settings);
  const enterLiving = vi.fn(async () => {});
  await enter(() => useInvitation(enterLiving)).enterImmediatly();
  expect(asked(INVITATION).map(({ private_key }) => private_key)).toEqual(key ? [key] : []);
  expect(enterLiving).toHaveBeenCalledTimes(key ? 1 : 0);
  expect(copied).toBe(left);
  expect(shell.settings.privateKey).toBeUndefined();
  // The expectation hangs on the row's name, so renaming the row without a key breaks it.
  expect(document.body.textContent!.includes('进入直播间失败')).toBe(name.includes('without a key'));
});

test('a link that was opened during a class is followed when the class is over', async () => {
  const { enter, asked, shell } = startEntrance({ [INVITATION]: () => liveRecord() });
  enter(() => useInvitation(async () => {}));
  copied = TEXT;
  shell.receive('reload');
  // Longer than the 1500 ms that `useInvitation` waits after a reload. The copied invitation must
  // not be followed: a reload only looks for a stored key.
  await wait(2000);
  expect(asked(INVITATION)).toEqual([]);

  shell.settings.privateKey = 'K';
  shell.receive('reload');
  await wait(2000);
  expect(asked(INVITATION)).toMatchObject([{ private_key: 'K' }]);
});

test('a link that is opened before the network is there leads into the live all the same', async () => {
  const answers: Answers = { [INVITATION]: () => Promise.reject(SILENCE) };
  const { enter, shell } = startEntrance(answers);
  const enterLiving = vi.fn(async () => {});
  enter(() => useInvitation(enterLiving));
  shell.receive('becomeTeacherEnterLive', [{ result: { privateKey: 'k' } }]);
  await wait(1000);
  // Replaces the answer in place after the first try has failed, so a repeated try finds the live
  // without a new invitation.
  answers[INVITATION] = () => liveRecord();
  await wait(3000);
  expect(enterLiving).toHaveBeenCalledOnce();
});

test.each([
  ['the live is found', () => liveRecord()],
  ['the server refuses', () => Promise.reject(refusal(404, '已失效'))],
])('who logs out while an invitation is looked up stays on the login page: %s', async (_name, answer) => {
  const { enter, shell } = startEntrance({
    async [INVITATION]() {
      await new Promise((done) => setTimeout(done, 1000));
      return answer();
    },
  });
  const enterLiving = vi.fn(async () => {});
  const { enterImmediatly, leave } = enter(() => useInvitation(enterLiving));
  void enterImmediatly({ result: { privateKey: 'k' } });
  await wait(500);
  // Leaves at 500 ms, between the request and its answer at 1000 ms. The late answer must neither
  // enter the live nor, when it is a refusal, show a toast.
  leave();
  await wait(1000);
  expect(enterLiving).not.toHaveBeenCalled();
  expect(shell.settings.showBecomeTeacher).toBeUndefined();
  expect(document.querySelector('.toast')).toBeNull();
});

test.each([
  ['leads into its live, which welcomes the lecturer', false, 'live_2', true],
  ['arrives while another live opens: that one welcomes nobody', true, 'live_1', false],
])('an invitation %s', async (_name, isOther, aliveId, isWelcome) => {
  const { enter, shell } = startEntrance({ [INVITATION]: () => liveRecord({ alive_id: 'live_2' }) });
  const { enterLiving } = enter(useLiveEnter);
  enter(() => useInvitation(enterLiving));
  // This press occupies `enteringId` first, so the invited live_2 is turned away with a notice and
  // the stored id and welcome flag remain those of live_1.
  if (isOther) void enterLiving(liveRecord());
  shell.receive('becomeTeacherEnterLive', [{ result: { privateKey: 'k' } }]);
  await wait(1000);
  expect(shell.settings).toMatchObject({ public_class_alive_id: aliveId, showBecomeTeacher: isWelcome });
  expect(document.body.textContent!.includes('还有一个教室')).toBe(isOther);
});

test('one invitation at a time; a refused one leaves nothing behind', async () => {
  const answers: Answers = { [INVITATION]: () => Promise.reject(refusal(404, '已失效')) };
  const { enter, asked, shell } = startEntrance(answers);
  const { inviteLoading } = enter(() => useInvitation(async () => {}));
  const invite = () => shell.receive('becomeTeacherEnterLive', [{ result: { privateKey: 'k' } }]);
  invite();
  // Ignored, as is the one at 500 ms: the lock holds for 1000 ms after the refusal. At 1100 ms it
  // is open again, and the last invitation causes the second request.
  invite();
  await wait(500);
  invite();
  await wait(600);
  expect(asked(INVITATION)).toHaveLength(1);
  expect(shell.settings.showBecomeTeacher).toBeUndefined();
  expect(inviteLoading.value).toBe(false);
  invite();
  await wait();
  expect(asked(INVITATION)).toHaveLength(2);
});

// A missing time counts as zero and still gives a report; with the switch at 0 no report is shown
// at all.
test.each([
  [1, { total_time: '01:12:45' }, '01小时12分45秒'],
  [1, {}, '00小时00分00秒'],
  [0, { total_time: '01:12:45' }, undefined],
])('figures after a live, switch %d, %o', async (isOn, report, time) => {
  const { enter, shell } = startEntrance({
    [SWITCHES]: () => ({ elive_teacher_share_qrcode: { '*': isOn } }),
    [REPORT]: () => report,
  });
  const { dataShare } = enter(useDataReport);
  // The switch has to arrive first, for `showDataShare` drops every live while it is off, as it is
  // at the start.
  await wait();
  shell.receive('publicClassOver', [{ alive_id: 'live_1', app_id: 'shop' }]);
  await wait();
  expect(dataShare.value?.totalTime).toBe(time);
});

test('the report that was asked for last is shown, however late the other one comes', async () => {
  const { enter } = startEntrance({
    [SWITCHES]: () => ({ elive_teacher_share_qrcode: { '*': 1 } }),
    async [REPORT]({ alive_id }) {
      // Only the first report is slow, so its answer comes after the second one is already shown;
      // the final wait outlasts it.
      if (alive_id === 'slow') await new Promise((done) => setTimeout(done, 1000));
      return { title: alive_id };
    },
  });
  const { dataShare, showDataShare } = enter(useDataReport);
  await wait();
  void showDataShare({ alive_id: 'slow', app_id: 'shop' });
  void showDataShare({ alive_id: 'quick', app_id: 'shop' });
  await wait(2000);
  expect(dataShare.value?.title).toBe('quick');
});
