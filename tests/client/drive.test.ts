/*
 * Takes files through the drive of the real client against a local platform: uploads that succeed,
 * files that are refused, and a look at the finished slides. Each test gets its own folder,
 * platform and client, and the tests' steps share them through the variables below.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { samplePath } from '../../platform/local-cloud/samples';
import { startTestPlatform, type TestPlatform } from '../../platform/local-cloud/test-platform';
import { pageOf, startClient, type StartedClient } from '../support/client';

let folder: string;
let platform: TestPlatform;
let client: StartedClient;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  platform = await startTestPlatform();
  client = startClient(folder, '--debug-port=0', `--platform=${platform.cloud.origin}`);
});
afterEach(async () => {
  // The client goes first and its end is awaited, since it still uses the platform and the folder
  // that are removed next.
  client.process.kill();
  await client.ended;
  await platform.close();
  rmSync(folder, { recursive: true, force: true });
});

test('slides and a picture reach the drive although the storage refuses at first, and can be looked at', async () => {
  const page = await pageOf(client, 'entrance');
  await page.frameLocator('#login_container iframe').getByRole('button').click();
  await page.getByRole('button', { name: '我知道了' }).click();
  await page.getByRole('button', { name: '文件盘' }).click();
  await page.getByText('一元一次方程讲义.pdf').waitFor();

  // Has to be set before the files are chosen, so that the refusal meets their upload.
  await platform.hook('next', { path: 'local/storage/*', code: 403, data: { Code: 'AccessDenied' } });
  await page
    .locator('.drive-tools input')
    .setInputFiles([samplePath('slides.pptx'), samplePath('board.jpg')]);
  // Made in the page: megabytes take seconds on their way through the debugging port.
  await page.locator('.drive-tools input').evaluate((input: HTMLInputElement) => {
    const chosen = new DataTransfer();
    // The array is one byte longer than 5 × 1024 × 1024, just over the limit. An input takes its
    // files only as a FileList, which DataTransfer can build, and setting them fires no change
    // event by itself.
    chosen.items.add(new File([new Uint8Array(5_242_881)], 'poster.png', { type: 'image/png' }));
    chosen.items.add(new File([], 'nothing.pdf'));
    input.files = chosen.files;
    input.dispatchEvent(new Event('change'));
  });
  await page.getByText('图片文件大小超过5M，请重新选择').waitFor();
  await page.getByText('文件没有内容').waitFor();
  // Latin-1 maps each byte to one character and back, so the film survives the detour through a
  // string. The replacement is as long as the codec's name, which leaves all sizes and offsets in
  // the file valid.
  const film = readFileSync(samplePath('lesson.mp4'), 'latin1').replaceAll('avc1', 'none');
  const mimeType = 'video/mp4';
  await page
    .locator('.drive-tools input')
    .setInputFiles({ name: 'phone.mp4', mimeType, buffer: Buffer.from(film, 'latin1') });
  await page.getByText('视频画面无法播放').waitFor();

  const row = (name: string) => page.getByRole('row').filter({ hasText: name });
  // These waits come before the refused names are looked for: count doesn't wait, and too early it
  // would find zero rows in any case.
  await row('board.jpg').getByText('转码完成').waitFor();
  await row('slides.pptx').getByText('转码完成').waitFor();
  for (const refused of ['poster.png', 'nothing.pdf', 'phone.mp4']) {
    expect(await row(refused).count()).toBe(0);
  }
  const journal: { method: string; status: number }[] = await platform.hook('journal');
  // Proves that the storage really refused an upload; otherwise the test would pass without ever
  // trying the repeat.
  expect(journal.filter(({ method }) => method === 'PUT').map(({ status }) => status)).toContain(403);

  await page.getByRole('button', { name: 'slides.pptx' }).click();
  const slides = page.frameLocator('.file-preview iframe');
  await slides.getByText('1 / 5').waitFor();
  await slides.getByRole('button', { name: '下一页' }).click();
  await slides.getByText('2 / 5').waitFor();
});
