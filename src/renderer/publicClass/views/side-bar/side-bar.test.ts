// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { OnlineUser } from '../../records';
import { streamedModeOf, useMulTeachersModule, usePublicClassStore, useStatusBarModule } from '../../store';
import { openLive, OWN_ID, teacher } from '../../testing/open-live';
import { useModes } from './use-modes';
import { createWebViewAnswers, sizeOf, webAddress } from './web-view';

const onStage = (...kinds: number[]) =>
  kinds.map((user_type) => ({ user_type, on_stage: 1 })) as unknown as OnlineUser[];

test.each([
  [[], {}, undefined],
  [[0, 0], {}, 'camera'],
  [[0, 2], {}, 'screen'],
  [[1, 2], { isCourseware: true }, 'course'],
  [[0, 1], { isBoard: true }, 'board'],
  [[0, 1], { before: 'course' as const }, 'course'],
  [[2, 1], { isBoard: true }, 'screen'],
])('streams %j with %j show %s', (kinds, shown, mode) =>
  expect(
    streamedModeOf(onStage(...kinds), { isCourseware: false, isBoard: false, before: undefined, ...shown }),
  ).toBe(mode),
);

test('whoever looks on sees marked what the other teacher shows, whatever he prepares himself', () => {
  const { enter } = openLive({
    room: { push_state: 1 },
    users: [teacher(OWN_ID, { on_stage: 0 }), teacher('u_other')],
  });
  const { seenMode } = enter(useModes);
  useStatusBarModule().shared = 'board';
  expect(seenMode.value).toBe('camera');
  useMulTeachersModule().usingWhiteboard.active = 1;
  expect(seenMode.value).toBe('board');
  usePublicClassStore().coursewareListUsing = [{ file_id: 'm_1', active_user_id: 'u_other' }] as never;
  expect(seenMode.value).toBe('course');
});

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
  expect(answer('constructor', [])).toBeUndefined();
  expect(answer('getClientParams', [])).toMatchObject({ token: 'T' });
  expect(sizeOf({ width: '800px', height: 'url(x)', top: '0' })).toEqual({ width: '800px' });
  expect(
    ['javascript:alert(1)', 'undefined/retweetVideo', 'https://a.example/x'].map(
      (url) => webAddress(url)?.href,
    ),
  ).toEqual([undefined, undefined, 'https://a.example/x']);
});
