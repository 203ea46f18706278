/*
 * Checks what BigClassIpc sends and stores, using a fake shell that records both and fake timers
 * in place of the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell, type FakeShell } from '@foundation/testing/fake-shell';
import { BigClassIpc } from './big-class-ipc';

let shell: FakeShell;

beforeEach(() => {
  vi.useFakeTimers();
  shell = installFakeShell();
});
afterEach(() => {
  vi.useRealTimers();
});

// The second request for the members' list is sent but starts no second timer, and reporting
// clears the interaction window's timer. At exactly 5000 ms one log is due.
test('a sub-window that never reports itself is logged once', () => {
  const ipc = new BigClassIpc();
  ipc.createSubModule('bigClassMemberList');
  ipc.createSubModule('bigClassMemberList');
  ipc.createSubModule('bigClassInteraction');
  ipc.subModuleCreated('bigClassInteraction');
  vi.advanceTimersByTime(5000);
  expect(shell.sent.filter(({ channel }) => channel === 'consoleLog').map(({ values }) => values[0])).toEqual(
    [{ cont: '【窗口】创建失败----name:bigClassMemberList,msg:窗口超时创建', type: 'info' }],
  );
});

// Both steps pass through `send`, so the spy shows their order: with the flag still 1, the close
// would be refused.
test('the close guard is gone before the class asks to be closed', () => {
  const send = vi.spyOn(shell, 'send');
  new BigClassIpc().closeBigClass();
  expect(send.mock.calls).toEqual([
    ['storeSet', { isDisableCloseBigClass: 0 }],
    ['close', { name: 'bigClass', type: 'close' }],
  ]);
});

test('changed fields are merged into the lesson that was entered', () => {
  shell.settings.bigClass = '{"id":"1001","lesson_state":0}';
  expect(new BigClassIpc().setLessonData({ lesson_state: 1 })).toEqual({ id: '1001', lesson_state: 1 });
  // The spread overwrites `lesson_state` in place, so `id` stays first in the JSON text.
  expect(shell.settings.bigClass).toBe('{"id":"1001","lesson_state":1}');
});
