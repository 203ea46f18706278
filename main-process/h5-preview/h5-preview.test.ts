/*
 * Follows one preview through its life with a test shell: a refused shop, opening, a second
 * request, a crash, a new preview and the end of the live. The steps build on each other, so their
 * order matters.
 */
import { afterEach, expect, test } from 'vitest';
import { startTestClient, type TestClient } from '../testing/start-test-client';

let client: TestClient;
afterEach(() => client.stop());

test("the preview opens the live on its shop's own host, whatever else is asked for later", async () => {
  client = await startTestClient({ config: { environment: 'test' } });
  const { shell } = client;
  await shell.message('entrance', 'createPublicClass', 'entrance');
  const ask = (appId: string, aliveId: string) =>
    shell.message('publicClass', 'public-create-h5', { appId, aliveId, token: 'T', source: 'screenshare' });
  const previews = () => shell.opened.filter(({ options }) => options.frameUserAgent);

  await ask('evil.example/', 'l_1');
  // The dot and the slash fail the id pattern before any window is opened.
  expect(previews()).toHaveLength(0);
  // Low on the screen, which ends at 1040.
  await shell.window('publicClass').setBounds({ x: 300, y: 500 });
  await ask('app_1', 'l_1/../2');
  // Only shows the open preview again; that is why a single load message with app_1 is expected
  // below.
  await ask('app_2', 'l_2');
  const url =
    'https://app_1.h5-test.velmora.example/v2/course/alive/l_1%2F..%2F2?app_id=app_1&alive_mode=0&pro_id=&type=2&lang=zh&source=screenshare';
  expect(previews().map(({ sent }) => sent)).toEqual([
    [['load-h5-preview', expect.objectContaining({ url, aliveId: 'l_1/../2' })]],
  ]);
  const { width, height } = previews()[0]!.getBounds();
  const x = 300 + shell.window('publicClass').getBounds().width - 480;
  // The wanted top is 500 + 20 = 520, from where the window would reach below 1040, so it is moved
  // up until it just fits.
  expect(previews()[0]!.getBounds()).toEqual({ x, y: 1040 - height, width, height });
  // Without its page it could not even be closed.
  previews()[0]!.emit('gone', 'oom');
  // Polled, because the crash handler does not wait for the window to be destroyed.
  await expect.poll(() => previews()[0]!.isDestroyed()).toBe(true);
  await ask('app_2', 'l_2');
  // The destroyed window still counts in this list, so two means one new preview.
  expect(previews()).toHaveLength(2);
  await shell.message('publicClass', 'hidePublicClass');
  expect(previews()[1]!.isDestroyed()).toBe(true);
});
