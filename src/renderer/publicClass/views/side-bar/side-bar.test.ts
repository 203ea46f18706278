// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import type { UiMode } from '../../constants/streams';
import type { OnlineUser } from '../../records';
import { useMulTeachersModule, usePictureModule, usePublicClassStore, useStatusBarModule } from '../../store';
import { openLive, OWN_ID, teacher } from '../../testing/open-live';
import { useModes } from './use-modes';
import { createWebViewAnswers, sizeOf, webAddress } from './web-view';

/**
 * Indexed by the numbers in the rows below, which also make up the ids: 2 stands for a screen,
 * 'u_2', and 1 for the stream that carries documents and whiteboards.
 */
const STREAMS: Partial<OnlineUser>[] = [{ user_type: 0 }, { user_type: 1 }, { user_type: 2 }];
/**
 * An empty id means that the document is open but nobody shows it.
 */
const file = (active_user_id: string) => [{ file_id: 'm_1', active_user_id }] as never;

// Every row also records 'u_board' as showing a whiteboard page. That has no effect without a
// stream of type 1, as in the first row, and it gives way to a screen or to a document that
// somebody shows. Rows without a fourth entry get a document that nobody shows.
test.each([
  ['nothing', [0, 0], undefined],
  ['a screen before everything after it', [0, 2, 1], { kind: 'screen', userId: 'u_2' }],
  ['a document', [0, 1], { kind: 'course', userId: 'u_file' }, file('u_file')],
  ['a whiteboard', [0, 1], { kind: 'board', userId: 'u_board' }, file('')],
])('viewers see %s', (_what, kinds, seen, files = file('')) => {
  const users = kinds.map((kind) => teacher(`u_${kind}`, STREAMS[kind]));
  openLive({ users });
  usePublicClassStore().coursewareListUsing = files;
  const use = { active: 1, activePage: 1, activeUserName: '', activeUserId: 'u_board' };
  useMulTeachersModule().setUsingWhiteboard(use);
  expect(usePictureModule().seen).toEqual(seen);
});

test('whoever looks on at a round table sees what the viewers see, and switches nothing', async () => {
  // The own teacher is not on stage and thus only looks on.
  const users = [teacher(OWN_ID, { on_stage: 0 }), teacher('u_other')];
  const { enter } = openLive({ room: { is_round_table_on: 1 }, users });
  const modes = enter(useModes);
  // A screen joins the picture; after the tick the mode has followed it, and the choice of the
  // whiteboard must not change that.
  useMulTeachersModule().setOnlineUsers([...users, teacher('u_other', { user_type: 2 })]);
  await nextTick();
  modes.choose('board');
  expect(useStatusBarModule().uiMode).toBe('screen');
});

// The columns are `push_state`, the guests on stage, who is recorded as showing the page, and the
// mode expected. In a break the record counts if it names the host herself or a guest who is still
// there; with 'u_guest' recorded but gone, she gets the camera.
test.each<[string, number, Partial<OnlineUser>[], string, UiMode]>([
  ['a running live', 1, [], '', 'board'],
  ['a pause that ended what was shown', 0, [], '', 'camera'],
  ['a break, while a guest goes on', 0, [teacher('u_guest')], 'u_guest', 'board'],
  ['a break in which the guest has gone, too', 0, [], 'u_guest', 'camera'],
  ['a break that ended her own page', 0, [], OWN_ID, 'board'],
])(
  'the host of a round table who comes back to %s',
  async (_what, push_state, guests, activeUserId, mode) => {
    // Present in every row, so the stream of the whiteboard alone can't explain the different
    // results.
    const stream = { user_id: 'tic_1', user_type: 1, on_stage: 1 };
    const room = { is_round_table_on: 1, round_table_main_user_id: OWN_ID, push_state };
    const { enter } = openLive({ room });
    const { choose, leave } = enter(useModes);
    const teachers = useMulTeachersModule();
    teachers.isReadyOnlineList = true;
    // First off the stage, then on it, with a tick after each, so that watchers see her come back
    // as a change.
    for (const on_stage of [0, 1]) {
      teachers.setOnlineUsers([teacher(OWN_ID, { on_stage }), ...guests, stream]);
      await nextTick();
    }
    // The server says only now who shows the page.
    teachers.setUsingWhiteboard({
      active: activeUserId ? 1 : 0,
      activePage: 1,
      activeUserName: '',
      activeUserId,
    });
    // Set after the record of who shows the page, so the mode is settled with that knowledge and
    // not from the list of users alone.
    usePictureModule().isReady = true;
    await nextTick();
    const bar = useStatusBarModule();
    expect(bar.uiMode).toBe(mode);
    // From now on she chooses herself.
    choose('course');
    // The record is emptied after her choice; a mode that still followed the picture would leave
    // 'course' here.
    teachers.setUsingWhiteboard();
    await nextTick();
    expect(bar.uiMode).toBe('course');
    leave();
  },
);

test('a camera that the server refuses leaves the teacher with what viewers see', () => {
  // Her own screen is among the streams, so the screen is what viewers see throughout.
  const users = [teacher(OWN_ID), teacher(OWN_ID, { user_type: 2 })];
  const { enter, services } = openLive({ users });
  const bar = useStatusBarModule();
  bar.$patch({ selectedScreenId: 's', uiMode: 'screen' });
  // The mode changes at once, before the server has agreed; the refusal then has to bring it back.
  enter(useModes).choose('camera');
  expect(bar.uiMode).toBe('camera');
  // No tick is awaited before the check: the way back happens while the event is handled.
  services.presentation.emit('refused', { kind: 'camera' }, new Error('Not now'));
  expect(bar.uiMode).toBe('screen');
});

// Covers the answers to calls from the framed page, the filter for its sizes and the check of its
// addresses.
test('a framed page sets lengths only, and opens only web pages', () => {
  openLive({ shell: { settings: { token: 'T' } } });
  const openExternal = vi.fn();
  const answer = createWebViewAnswers({
    close: () => {},
    setTitle: () => {},
    setSize: () => {},
    openExternal,
    baseInfo: () => ({ title: 'Live' }),
  });
  answer('openExternal', ['file:///etc/passwd']);
  answer('openExternal', ['https://help.example/']);
  expect(openExternal.mock.calls).toEqual([['https://help.example/']]);
  // Every plain object inherits a member of this name, so it shows that a call is looked up among
  // the offered answers alone.
  expect(answer('constructor', [])).toBeUndefined();
  expect(answer('getClientParams', [])).toMatchObject({ token: 'T' });
  // `url(x)` is not a length and is dropped; `top` is left out as well, and just the width
  // remains.
  expect(sizeOf({ width: '800px', height: 'url(x)', top: '0' })).toEqual({ width: '800px' });
  // The first address has a scheme other than that of a web page, the second is no absolute
  // address at all; both give undefined instead of an error.
  expect(
    ['javascript:alert(1)', 'undefined/retweetVideo', 'https://a.example/x'].map(
      (url) => webAddress(url)?.href,
    ),
  ).toEqual([undefined, undefined, 'https://a.example/x']);
});
