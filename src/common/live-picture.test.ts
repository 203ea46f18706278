/*
 * Feeds form fields through `readLiveTemplate` into `livePicture` and compares the resulting
 * places. Cases start from one shared layout and a default stage member, overriding single fields.
 * Expected arrays run from the bottom picture to the top, so their order matters as much as their
 * numbers.
 */
import { expect, test } from 'vitest';
import { livePicture, readLiveTemplate, type StageEntry } from './live-picture';

const member = (user_id: string, fields: Partial<StageEntry> = {}): StageEntry => ({
  user_id,
  user_type: 0,
  on_stage: 1,
  camera_on: 1,
  sort: 1,
  ...fields,
});
/** As a form carries it. */
const CORNER = {
  is_round_table: '0',
  camera_x: '1440',
  camera_y: '810',
  camera_width: '480',
  camera_height: '270',
  append_stream: '1',
  append_stream_id: 'board',
  append_stream_x: '0',
  append_stream_y: '0',
  append_stream_width: '1920',
  append_stream_height: '1080',
};
const places = (fields: Record<string, unknown>, stage: StageEntry[]) =>
  livePicture(readLiveTemplate(fields), stage).map(({ userId, bounds: { x, y, width, height } }) => [
    userId,
    x,
    y,
    width,
    height,
  ]);

test('a shared stream and the one camera stand where the template says, the camera on top', () => {
  expect(places(CORNER, [member('t')])).toEqual([
    ['board', 0, 0, 1920, 1080],
    ['t', 1440, 810, 480, 270],
  ]);
  // Stream 2 is a screen, so one user stands there twice, told apart by `kind`. Numbers are read
  // as well as strings.
  const beside = { ...CORNER, camera_x: '0', append_stream: 2, append_stream_id: 't', append_stream_x: 519 };
  expect(livePicture(readLiveTemplate(beside), [member('t')])).toMatchObject([
    { kind: 'screen', userId: 't', bounds: { x: 519 } },
    { kind: 'camera', userId: 't', bounds: { x: 0 } },
  ]);
});

test('everybody on stage belongs to the picture in the order of the stage, with a camera or without', () => {
  // Listed out of order, so the result must come from `sort`; `waiting` drops out by `on_stage`,
  // `board` by `user_type`.
  const stage = [
    member('second', { sort: 2 }),
    member('first'),
    member('voice', { sort: 3, camera_on: 0 }),
    member('waiting', { on_stage: 0 }),
    member('board', { user_type: 1 }),
  ];
  const alone = { ...CORNER, append_stream: '0' };
  expect(places(alone, stage)).toEqual([
    ['first', 0, 0, 640, 1080],
    ['second', 640, 0, 640, 1080],
    ['voice', 1280, 0, 640, 1080],
  ]);
  expect(livePicture(readLiveTemplate(alone), stage).map(({ isOff }) => isOff)).toEqual([false, false, true]);
  expect(places(alone, [])).toEqual([]);
});

test.each([0, 1])('somebody alone without a camera covers no page (round table: %i)', (is_round_table) => {
  const dark = member('t', { camera_on: 0 });
  expect(places({ ...CORNER, is_round_table }, [dark])).toEqual([['board', 0, 0, 1920, 1080]]);
  // The shared height is 1920 * 5 / 11, rounded to 873, which leaves 207 for the strip. A 16:9
  // tile is then 368 wide, and two start at (1920 - 736) / 2 = 592.
  expect(places({ ...CORNER, is_round_table }, [dark, member('voice', { camera_on: 0 })])).toEqual([
    ['board', 0, 207, 1920, 873],
    ['t', 592, 0, 368, 207],
    ['voice', 960, 0, 368, 207],
  ]);
});

test.each([
  [1, [0, 0, 1920, 1080]],
  [3, [1280, 0, 640, 1080]],
  [4, [960, 540, 960, 540]],
  [5, [640, 540, 640, 540]],
  [6, [1280, 540, 640, 540]],
])('%i cameras alone fill the canvas, wherever the camera box was', (count, last) => {
  // Five cameras make two rows of three columns, so index 4 lands in column 1 of row 1: x 640, y
  // 540.
  const stage = Array.from({ length: count }, (_, index) => member(`u${index}`, { sort: index }));
  expect(places({ ...CORNER, append_stream: '0' }, stage).at(-1)).toEqual([`u${count - 1}`, ...last]);
});

test('several cameras stand in a row above the shared stream', () => {
  expect(places(CORNER, [member('a'), member('b')])).toEqual([
    ['board', 0, 207, 1920, 873],
    ['a', 592, 0, 368, 207],
    ['b', 960, 0, 368, 207],
  ]);
  // Six tiles of 368 would overflow, so each shrinks to 1920 / 6 = 320 and the last starts at
  // 1600. Equal `sort` values keep the list's order.
  const full = Array.from({ length: 6 }, (_, index) => member(`u${index}`));
  expect(places(CORNER, full).at(-1)).toEqual(['u5', 1600, 0, 320, 207]);
  // At a round table even a single camera leaves its sent box for the strip.
  expect(places({ ...CORNER, is_round_table: 1 }, [member('host')])[1]).toEqual(['host', 776, 0, 368, 207]);
});

test('a template with gaps still gives a picture', () => {
  expect(places({ append_stream: '1', camera_width: 'x' }, [member('t')])).toEqual([
    ['', 0, 0, 1920, 1080],
    ['t', 1440, 810, 480, 270],
  ]);
  // Without `append_stream` the cameras count as alone, so the grid ignores the usual corner box.
  expect(places({}, [member('t')])).toEqual([['t', 0, 0, 1920, 1080]]);
});
