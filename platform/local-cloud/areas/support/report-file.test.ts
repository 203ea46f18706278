/*
 * Floods the report file with more than may wait in memory, then checks that the surplus is
 * dropped and that reports are accepted again once the disk has caught up.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openReportFile } from './report-file';

test('of a flood of reports only some wait for the disk, and later ones are kept again', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'reports-'));
  const path = join(folder, 'reports.jsonl');
  const keep = openReportFile(path, (text) => expect.unreachable(text));
  const lines = async () => (await readFile(path, 'utf8')).split('\n').length - 1;
  const content = 'x'.repeat(500_000);
  // The loop never awaits, so no write can finish and lower the waiting count meanwhile.
  for (let count = 0; count < 100; count += 1) keep({ content });
  // 20,971,520 / 500,000 is 41.9: the 42nd line still gets in, as 41 lie below the limit.
  await expect.poll(lines, { timeout: 10_000 }).toBe(Math.ceil((20 * 1024 * 1024) / content.length));
  await expect
    .poll(async () => {
      keep({ content: 'later' });
      return readFile(path, 'utf8');
    })
    .toContain('later');
  await rm(folder, { recursive: true });
});
