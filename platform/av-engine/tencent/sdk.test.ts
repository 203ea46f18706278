import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bundleForPage, startTestPages, type TestPages } from '../../../tests/support/pages';

declare const cloud: typeof import('../../../tests/support/tencent-av');

const ENTRY = { sdkAppId: 1400100001, roomId: 5, userId: 'lu_ben', userSig: 'a secret signature' };

let pages: TestPages;
let page: Page;
const requests: string[] = [];
const lines: string[] = [];
const warnings: string[] = [];
beforeAll(async () => {
  const script = bundleForPage('tests/support/tencent-av.ts', 'cloud');
  pages = await startTestPages();
  page = await pages.open();
  await page.route(/^https:/, (route) => {
    requests.push(new URL(route.request().url()).hostname);
    return route.abort();
  });
  page.on('console', (line) => {
    lines.push(line.text());
    if (line.type() === 'warning') warnings.push(line.text());
  });
  await page.addScriptTag({ content: await script });
});
afterAll(() => pages.close());

test('an entry without a network fails with the known code and writes no secret', async () => {
  const heard = await page.evaluate(async (entry) => {
    const engine = cloud.createTencentAvPlatform({}).createEngine();
    const error = new Promise((tell) => engine.on('onError', (...values) => tell(values)));
    const entered = new Promise((tell) => engine.on('onEnterRoom', tell));
    engine.enterRoom(entry, 0);
    return { entered: await entered, error: await error };
  }, ENTRY);
  expect(heard).toEqual({ entered: -3301, error: [-3301, expect.stringMatching(/: [\d, ]+$/)] });
  expect(lines.join('\n')).not.toContain(ENTRY.userSig);
  expect(requests.filter((host) => !host.startsWith('schedule.'))).toEqual([]);
});

test('the SDK takes our pictures and sound, and every change of them', async () => {
  const found = await page.evaluate(async (entry) => {
    const { Sdk } = cloud;
    const create = Sdk.create.bind(Sdk);
    let client = create();
    Sdk.create = () => (client = create());
    Sdk.prototype.enterRoom = async () => {};
    const platform = cloud.createTencentAvPlatform({});
    await platform.prepare();
    const engine = platform.createEngine();
    const problems: unknown[] = [];
    engine.on('onError', (...values) => problems.push(values));
    const until = async (isTrue: () => boolean) => {
      while (!isTrue()) await new Promise((resolve) => setTimeout(resolve, 20));
    };
    const widthOf = (streamType: 'main' | 'sub') =>
      client.getVideoTrack({ streamType: streamType as never })?.getSettings().width ?? 0;

    engine.enterRoom(entry, 0);
    engine.startLocalPreview(null);
    engine.startLocalAudio();
    engine.startScreenCapture(null, 2);
    await until(() => widthOf('main') > 0 && widthOf('sub') > 0 && client.getAudioTrack() !== null);
    const camera = client.getVideoTrack();
    engine.setBeautyStyle(1, 5, 5, 0);
    await until(() => client.getVideoTrack() !== camera);
    engine.setVideoEncoderParam({ videoResolution: 2, videoFps: 15, videoBitrate: 100 });
    await until(() => widthOf('main') === 320);
    const states = [client.getVideoTrack(), client.getAudioTrack()].map((track) => track?.readyState);

    engine.stopScreenCapture();
    engine.stopLocalAudio();
    await until(() => !client.getVideoTrack({ streamType: 'sub' as never }) && !client.getAudioTrack());
    engine.destroy();
    return { problems, states };
  }, ENTRY);
  expect(found).toEqual({ problems: [], states: ['live', 'live'] });
  expect(warnings).toEqual([]);
});
