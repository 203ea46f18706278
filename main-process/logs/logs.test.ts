/*
 * Tests logging with real files: where each level is written, what an archive collects, which old
 * files go and how home paths are hidden. Each test gets its own temporary folder, removed
 * afterwards. Dates are fixed and in local time, because file names carry the calendar day.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLogArchive, datesOf, deleteOldLogs, readLogSpan } from './log-archive';
import { createLogger } from './logger';
import { createPathShortener } from './short-paths';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test('each level reaches its files, in one form and without secrets', () => {
  const console: string[] = [];
  let now = new Date(2026, 2, 3, 23, 59, 59, 7);
  const print = createLogger(
    folder,
    (line) => console.push(line),
    () => now,
  );
  print('info', { token: 'abc' });
  now = new Date(2026, 2, 4, 0, 0, 0, 0);
  // The last name is one that plain objects inherit, so it must not pass for a known level.
  for (const level of ['error', 'verbose', 'silly', 'debug', 'toString']) print(level, level);

  const daily = [
    '[2026-03-03 23:59:59.007] [info] {"token":"***"}',
    '[2026-03-04 00:00:00.000] [error] error',
  ];
  const [verbose, silly, debug] = ['verbose', 'silly', 'debug'].map(
    (l) => `[2026-03-04 00:00:00.000] [${l}] ${l}`,
  );
  const lines = (name: string) => readFileSync(join(folder, name), 'utf8').trimEnd().split('\n');
  // The file of 3 March also takes the lines dated 4 March; verbose and silly stay out of it.
  expect(lines('quorvoLog_20260303.log')).toEqual([...daily, debug]);
  expect(lines('general.log')).toEqual([...daily, verbose, silly, debug]);
  expect(console).toEqual([...daily, verbose, silly, debug, 'toString is undifined']);
});

test('an archive holds the logs of the asked days by calendar, and the one that a long run still writes', async () => {
  const engineLogs = join(folder, 'engine');
  mkdirSync(engineLogs);
  for (const date of ['20260220', '20260301', '20260302', '20260303', '20260304']) {
    writeFileSync(join(folder, `quorvoLog_${date}.log`), date);
  }
  writeFileSync(join(engineLogs, 'quorvoLog_20260302.log'), 'engine');
  writeFileSync(join(folder, 'settings.json'), 'secret');

  // Noon of 3 March and one day back cover 2 and 3 March. The log of 20 February comes in through
  // the date passed below; those of 1 and 4 March stay out.
  const span = readLogSpan(String(new Date(2026, 2, 3, 12).getTime()), 1);
  const folders = [folder, engineLogs, join(folder, 'missing')];
  const archive = unzipSync(await createLogArchive(folders, span, new Date(2026, 1, 20)));
  const top = `log-${span.timeStamp}`;
  const texts = Object.entries(archive).map(([name, bytes]) => [name, strFromU8(bytes)]);
  // Two folders hold a log of 2 March, so the second gets a prefix instead of replacing the first.
  expect(Object.fromEntries(texts)).toEqual({
    [`${top}/`]: '',
    [`${top}/quorvoLog_20260220.log`]: '20260220',
    [`${top}/quorvoLog_20260302.log`]: '20260302',
    [`${top}/quorvoLog_20260303.log`]: '20260303',
    [`${top}/1-quorvoLog_20260302.log`]: 'engine',
  });
});

test('logs go when no report can ask for them any more', async () => {
  const names = ['general.log', 'quorvoLog_20260131.log', 'quorvoLog_20260201.log', 'quorvoLog_20260303.log'];
  for (const name of names) writeFileSync(join(folder, name), '');
  // Thirty days before 3 March is 1 February, which stays; 31 January is one day too old.
  await deleteOldLogs(folder, new Date(2026, 2, 3, 12).getTime());
  expect(readdirSync(folder)).toEqual(names.filter((name) => !name.includes('0131')));
});

test.each([
  ['/home/lin', 'at file:///home/lin/app/main.js, /home/linda/x', 'at file://~/app/main.js, /home/linda/x'],
  ['/home/林', '/home/%E6%9E%97/a /home/林/b', '~/a ~/b'],
  [
    'C:\\Users\\Lin',
    String.raw`C:\Users\Lin\a "C:\\Users\\Lin\\b" file:///C:/Users/Lin/c`,
    String.raw`~\a "~\\b" file:///~/c`,
  ],
  ['/', '/etc/x', '/etc/x'],
])('logs do not tell the home folder %s', (home, text, shown) => {
  expect(createPathShortener(home)(text)).toBe(shown);
});

test('a clock change neither doubles nor drops a day', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  // 29 March 2026 has 23 hours, 25 October 25.
  const days = (date: Date) => datesOf({ timeStamp: date.getTime(), days: 2 });
  // Taking 24 hours from 00:30 on the 30th gives 23:30 on the 28th, which would skip the 29th.
  expect(days(new Date(2026, 2, 30, 0, 30))).toEqual(['20260330', '20260329', '20260328']);
  // Taking 48 hours from 23:30 on the 26th gives 00:30 on the 25th, which would list that day
  // twice.
  expect(days(new Date(2026, 9, 26, 23, 30))).toEqual(['20261026', '20261025', '20261024']);
  vi.unstubAllEnvs();
});

test.each([['../../x'], ['1.5'], ['9'.repeat(20)], [1, 31], [1, -1], [undefined]])(
  'a request with %s %s is refused',
  (timeStamp, day?) => {
    // The time stamp becomes part of the entry names in the archive, so a text that forms a path
    // must not get through.
    expect(() => readLogSpan(timeStamp, day)).toThrow('Log archive');
  },
);
