/*
 * Tests the picture effects from end to end: one browser page, anna, sends a camera film, and a
 * second one, ben, receives it. The settings are changed on anna's page, while the checks read
 * pixels from ben's view, so they cover the whole way through the sender and the room. Video
 * arrives with a delay, so the checks poll until the expected picture shows up. The pages are
 * shared by the tests, which is why mirroring is switched back and the model route is removed
 * after use.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AvMember } from '../../tests/support/av-member';
import { AvRoomPages } from '../../tests/support/av-room';

declare const av: typeof import('../../tests/support/av-member');
declare let member: AvMember;

/** The fake camera's film: a person left of the middle, in front of a light wall. */
const PORTRAIT = new URL('../../tests/support/portrait.mjpeg', import.meta.url).pathname;
/**
 * Column and row in a copy of the picture that is 32 pixels wide, not in pixels of the video.
 */
const FACE = [10, 5] as const;
const WALL = [28, 9] as const;
const GREEN = [10, 143, 60];

let room: AvRoomPages;
let anna: Page;
let ben: Page;
beforeAll(async () => {
  room = await AvRoomPages.start([`--use-file-for-fake-video-capture=${PORTRAIT}`]);
  // Anna enters first; ben then waits for her video and its first frame, so that no test reads an
  // empty view.
  [anna, ben] = [await room.enter(1, 'lt_anna'), await room.enter(1, 'lu_ben')];
  await ben.evaluate(async () => {
    await member.next('onUserVideoAvailable', ['lt_anna', 1]);
    member.engine.startRemoteView('lt_anna', av.addView('other'));
    await member.next('onFirstVideoFrame', ['lt_anna']);
  });
});
afterAll(() => room.close());

/** Colour that ben sees at a place of anna's picture. */
async function colorAt([x, y]: readonly [number, number]): Promise<number[]> {
  const picture = await ben.evaluate(() => av.lookAt('other'));
  // Three values belong to a pixel, row after row. For FACE, [10, 5], the pixel is 32 * 5 + 10 =
  // 170 and its colour is at 510 to 512.
  return picture.slice(3 * (32 * y + x), 3 * (32 * y + x) + 3);
}

/**
 * The largest difference of a single channel counts, not the sum. A missing value is taken as 999,
 * so an incomplete colour never passes as similar.
 */
const distance = (one: number[], other: number[]) =>
  Math.max(...one.map((value, at) => Math.abs(value - (other[at] ?? 999))));

/** Waits until the place has that colour, or has lost it. */
const waitForColor = (place: readonly [number, number], color: number[], same = true) =>
  vi.waitFor(async () => expect(distance(await colorAt(place), color) < 50).toBe(same), {
    interval: 100,
  });

async function seeMirrored(): Promise<void> {
  const face = await colorAt(FACE);
  // Column 10 becomes 31 - 10 = 21. The check below makes sure that the two places differ at
  // first; otherwise the wait for the mirrored face would succeed without any mirroring.
  const mirrored = [31 - FACE[0], FACE[1]] as const;
  expect(distance(await colorAt(mirrored), face)).toBeGreaterThan(50);
  await anna.evaluate(() => member.engine.setVideoEncoderMirror(true));
  await waitForColor(mirrored, face);
  await anna.evaluate(() => member.engine.setVideoEncoderMirror(false));
  // Waits for the normal picture, so that the next test doesn't start with a mirrored one.
  await waitForColor(FACE, face);
}

test('the others see a mirrored picture when the encoder mirrors', seeMirrored);

test('when the effects break off, the page learns it and the picture goes on without them', async () => {
  const models = '**/*.tflite';
  // The route must be in place before the plugin is enabled, or the model could be loaded already.
  await anna.route(models, (route) => route.abort());
  const code = await anna.evaluate(() => {
    const { engine } = member;
    engine.addPlugin({ id: 'fu-mac', path: '', type: 1 });
    const [plugin] = engine.getPluginList();
    plugin!.enable();
    plugin!.setParameter(
      JSON.stringify({ 'segmentation.enable': 1, 'segmentation.virtualbackground': true }),
    );
    // Codes of zero and above are passed over, as success may be reported before the failure.
    return new Promise<number>((resolve) =>
      engine.setPluginCallback((_id, code) => void (code < 0 && resolve(code))),
    );
  });
  expect(code).toBe(-4);
  await anna.unroute(models);
  // Mirroring still reaches ben, which shows that frames are still processed after the failure.
  await seeMirrored();
});

test('a background picture takes the place of the wall and leaves the person', async () => {
  // Remembered before the background is replaced, to compare with later.
  const face = await colorAt(FACE);
  await anna.evaluate(async ([red, green, blue]) => {
    const { engine } = member;
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('2d')!;
    context.fillStyle = `rgb(${red} ${green} ${blue})`;
    context.fillRect(0, 0, canvas.width, canvas.height);

    engine.addPlugin({ id: 'fu-mac', path: '', type: 1 });
    const [plugin] = engine.getPluginList();
    const code = await new Promise((resolve) => engine.setPluginCallback((_id, code) => resolve(code)));
    // Thrown inside the page, this rejects evaluate() and ends the test with the code in its
    // message.
    if (code !== 0) throw new Error(`The plugin was not loaded: ${code}`);
    plugin!.enable();
    plugin!.setParameter(JSON.stringify({ 'segmentation.enable': 1 }));
    plugin!.setParameter(JSON.stringify({ 'segmentation.bg_img_path': canvas.toDataURL() }));
  }, GREEN);
  await waitForColor(WALL, GREEN);
  // Until the model is loaded, a fixed oval in the middle is used as the mask; the face is at its edge.
  await waitForColor(FACE, face);
  // The middle lies within that oval and would stay unchanged under it. Green here means that the
  // model's mask is in use.
  await waitForColor([16, 9], GREEN);

  await anna.evaluate(() => member.engine.removePlugin('fu-mac'));
  await waitForColor(WALL, GREEN, false);
});

/** Brightness of a part of the picture that ben sees, in its own pixels: left, top, width, height. */
const grey = (...part: [number, number, number, number]) =>
  ben.evaluate((place) => {
    const video = document.querySelector<HTMLVideoElement>('#other video')!;
    const context = new OffscreenCanvas(place[2], place[3]).getContext('2d')!;
    // Places are given for a picture 320 wide. With a video 640 wide the scale is 2, so [82, 30,
    // 40, 48] is read from [164, 60, 80, 96] and drawn back to 40 by 48. The result thus has 1920
    // values at any video size, and looks can be compared even if the resolution changes in
    // between.
    const scale = video.videoWidth / 320;
    const [left, top, width, height] = place.map((value) => value * scale) as typeof place;
    context.drawImage(video, left, top, width, height, 0, 0, place[2], place[3]);
    const { data } = context.getImageData(0, 0, place[2], place[3]);
    // Of red, green, blue and alpha only green is kept, as a stand-by for brightness.
    return [...data].filter((_value, at) => at % 4 === 1);
  }, part);

/**
 * Mean difference per pixel; both lists must have the same length.
 */
const change = (before: number[], after: number[]) =>
  before.reduce((sum, value, at) => sum + Math.abs(value - after[at]!), 0) / before.length;

test('beauty finds the face and changes its shape, not the wall behind it', async () => {
  const places = { face: [82, 30, 40, 48], wall: [190, 20, 40, 48] } as const;
  const look = async () => [await grey(...places.face), await grey(...places.wall)] as const;
  const [face, wall] = await look();
  await anna.evaluate(() => {
    const { engine } = member;
    engine.addPlugin({ id: 'fu-mac', path: '', type: 1 });
    const [plugin] = engine.getPluginList();
    plugin!.enable();
    const keys = ['eye_enlarge', 'face_lift', 'cheek_slim', 'mouth_size', 'face_shorten'];
    plugin!.setParameter(JSON.stringify(Object.fromEntries(keys.map((key) => [`beauty.param.${key}`, 100]))));
  });
  await vi.waitFor(
    async () => {
      const [newFace, newWall] = await look();
      // The wall measures how much the picture changes by noise and compression alone. If it
      // differs by 1, the face must differ by more than 4 + 3 * 1 = 7.
      expect(change(face, newFace)).toBeGreaterThan(4 + 3 * change(wall, newWall));
    },
    { interval: 200 },
  );
});
