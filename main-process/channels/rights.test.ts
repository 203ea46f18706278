import { expect, test } from 'vitest';
import type { PageName } from '@common/pages';
import { mayCall, mayMessage } from './rights';

test.each<[PageName, string, unknown[], boolean]>([
  ['entrance', 'createBigClass', [], true],
  ['entrance', 'createBigClassMemberList', [], false],
  ['entrance', 'robot', [], false],
  ['bigClass', 'close', [{ name: 'bigClass' }], true],
  ['bigClass', 'close', [{ name: 'entrance' }], false],
  ['bigClass', 'minimize', [{ name: 'publicClass' }], false],
  ['bigClass', 'minimize', [], false],
  ['bigClass', 'removeFile', ['a.png'], false],
  ['bigClassMemberList', 'displayWindow', ['bigClassMemberList', false], true],
  ['bigClassMemberList', 'displayWindow', ['bigClassMemberList', true], false],
  ['bigClassMemberList', 'displayWindow', ['bigClass', false], false],
  ['bigClassScreenShareStatusBar', 'displayWindow', ['bigClass', true], true],
  ['bigClassScreenShareStatusBar', 'setWindowBounds', [{ windowName: 'bigClass' }], false],
  ['publicClass', 'setAlwaysOnTop', [{ name: 'publicClass', args: [true] }], true],
  ['imgViewer', 'storeGet', [['language']], true],
  ['imgViewer', 'openExternal', ['https://a.example'], false],
  ['shareRecord', 'closeClient', [], false],
  ['entrance', 'constructor', [], false],
])('%s calls %s %j: %s', (page, channel, values, allowed) => {
  expect(mayCall(page, channel, values)).toBe(allowed);
});

test.each<[PageName | undefined, PageName | undefined, boolean]>([
  ['bigClass', 'bigClassInteraction', true],
  ['bigClassInteraction', 'bigClass', true],
  ['bigClassInteraction', 'entrance', false],
  ['publicClass', 'publicClass', true],
  ['publicClass', 'bigClass', false],
  ['entrance', 'bigClass', false],
  ['bigClass', undefined, false],
])('%s writes to %s: %s', (from, to, allowed) => {
  expect(mayMessage(from, to)).toBe(allowed);
});
