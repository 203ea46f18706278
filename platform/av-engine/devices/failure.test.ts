/*
 * Checks how `Camera` deals with a device that can't be opened, using a fake `getUserMedia` and a
 * fake clock. The variables below are shared with the fakes: a test changes `current` or `errors`
 * to alter the world and reads `tried`, `heard` and `live` for the outcome. They are set anew
 * before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Camera } from '../media/camera';

let current: string;
/** What the browser answers for each device: an error's name, or nothing. */
let errors: Record<string, string>;
let tried: string[];
let heard: (number | string)[];
/**
 * Tracks handed out and not yet stopped; 0 shows that the camera was released.
 */
let live: number;
let camera: Camera;
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(1000 * seconds);

beforeEach(() => {
  vi.useFakeTimers();
  [current, errors, tried, heard, live] = ['desk', { desk: 'NotReadableError' }, [], [], 0];
  const getUserMedia = async ({ video }: { video: { deviceId: { exact: string } } }) => {
    const id = video.deviceId.exact;
    tried.push(id);
    if (errors[id]) throw new DOMException('', errors[id]);
    live++;
    const track = Object.assign(new EventTarget(), { getSettings: () => ({}), stop: () => live-- });
    return { getVideoTracks: () => [track] };
  };
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  camera = new Camera({
    devices: { current: () => ({ deviceId: current }), refresh: async () => {} },
    processor: { endUnused() {} },
    label: () => '',
    onPicture() {},
    onOpened: () => heard.push('opened'),
    onProblem: ({ code }: { code: number }) => heard.push(code),
  } as never);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a camera that another program has taken is told once, and opened when it is free, if somebody still wants it', async () => {
  camera.open('preview');
  await pass(7);
  // Tries fall at 0, 3 and 6 seconds, but the same problem is told once.
  expect([tried.length, heard]).toEqual([3, [-1316]]);
  errors = {};
  // The clock reaches 10 seconds, so the try at 9 finds the device free.
  await pass(3);
  expect([live, heard]).toEqual([1, [-1316, 'opened']]);
  camera.close('preview');
  await pass(10);
  expect([live, tried.length]).toEqual([0, 4]);

  errors = { desk: 'NotReadableError' };
  camera.open('preview');
  await pass(1);
  // Closed one second after the fifth try failed, so the retry due at three seconds must not
  // happen.
  camera.close('preview');
  errors = {};
  await pass(10);
  expect([live, tried.length]).toEqual([0, 5]);
});

test('what only the user can change waits for him; another device is tried at once', async () => {
  errors = { desk: 'NotAllowedError' };
  camera.open('preview');
  await pass(60);
  // A minute would have held twenty retries, but a refused permission sets no timer.
  expect([tried, heard]).toEqual([['desk'], [-1314]]);
  current = 'door';
  camera.deviceChanged();
  // No time passes; this only lets pending promises finish, so the new device was not left to a
  // retry.
  await pass(0);
  expect([tried, live]).toEqual([['desk', 'door'], 1]);
});
