/*
 * Runs the two permission tables through examples: `mayCall` for channels that a page calls in the
 * main process, and `mayMessage` for messages from page to page. Refused cases matter as much as
 * allowed ones, because a rule that is too wide shows up only there.
 */
import { expect, test } from 'vitest';
import type { PageName } from '@common/pages';
import { LocalConfigFile } from '../settings/local-config';
import { FakeWindow } from '../testing/fake-shell';
import { createPolicy } from './policy';
import { mayCall } from './rights';

// Each row holds page, channel, values and expected answer. The status bar row that names itself
// in `name` but `entrance` in `windowName` shows that the field the handler uses decides. The
// `constructor` row guards against keys that objects inherit.
test.each<[PageName, string, unknown[], boolean]>([
  ['entrance', 'createBigClass', [], true],
  ['entrance', 'createBigClassMemberList', [], false],
  ['entrance', 'robot', [], false],
  ['bigClass', 'close', [{ name: 'bigClass' }], true],
  ['bigClass', 'close', [{ name: 'entrance' }], false],
  ['bigClass', 'minimize', [{ name: 'publicClass' }], false],
  ['bigClass', 'minimize', [], false],
  ['bigClass', 'removeFile', ['a.png'], false],
  ['bigClass', 'bigClassDisplayWindow', ['bigClassInteraction'], true],
  ['bigClass', 'bigClassDisplayWindow', ['entrance'], false],
  ['bigClassMemberList', 'displayWindow', ['bigClassMemberList', false], true],
  ['bigClassMemberList', 'displayWindow', ['bigClassMemberList', true], false],
  ['bigClassMemberList', 'displayWindow', ['bigClass', false], false],
  ['bigClassScreenShareStatusBar', 'displayWindow', ['bigClass', true], true],
  ['bigClassScreenShareStatusBar', 'setWindowBounds', [{ windowName: 'bigClass' }], false],
  [
    'bigClassScreenShareStatusBar',
    'setWindowBounds',
    [{ name: 'bigClassScreenShareStatusBar', windowName: 'entrance' }],
    false,
  ],
  ['publicClass', 'setAlwaysOnTop', [{ name: 'publicClass', args: [true] }], true],
  ['imgViewer', 'storeGet', [], true],
  ['imgViewer', 'openExternal', ['https://a.example'], false],
  ['shareRecord', 'closeClient', [], false],
  ['entrance', 'constructor', [], false],
])('%s calls %s %j: %s', (page, channel, values, allowed) => {
  expect(mayCall(page, channel, values)).toBe(allowed);
});

// Directions are tested separately, and `elsewhere` stands for a window whose page is not in the
// table.
test.each<[string, string, boolean]>([
  ['bigClass', 'bigClassInteraction', true],
  ['bigClassInteraction', 'bigClass', true],
  ['bigClassInteraction', 'entrance', false],
  ['publicClass', 'publicClass', true],
  ['publicClass', 'bigClass', false],
  ['entrance', 'bigClass', false],
  ['bigClass', 'elsewhere', false],
])('%s writes to %s: %s', (from, to, allowed) => {
  // `mayMessage` looks only at the two windows, so the configuration and the folder list play no
  // part here.
  const policy = createPolicy(new LocalConfigFile('', () => undefined), []);
  const window = (page: string) => new FakeWindow(1, { title: '', page: `${page}.html` });
  expect(policy.mayMessage(window(from), window(to))).toBe(allowed);
});
