/*
 * Runs the bridges against a fake shell, installed again before each test. What a bridge sends is
 * read from `shell.sent`, what it stores from `shell.settings`, and `shell.receive` plays a
 * message that arrives. Expectations on the whole `sent` list also prove that nothing else went
 * out.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LiveRecord } from '@common/records';
import { installFakeShell, type FakeShell } from '../testing/fake-shell';
import { BridgeBase } from './bridge-base';
import { EntranceIpc } from './entrance-ipc';

let shell: FakeShell;

beforeEach(() => {
  vi.useFakeTimers();
  shell = installFakeShell();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a tagged record is one line of the log, and its first error asks for a report', () => {
  const ipc = new BridgeBase();
  // 0 is falsy and is written as it is, while the object becomes JSON. Without a tag, the next
  // record stays an object and only its token is masked; being untagged, that error doesn't ask
  // for a report either.
  ipc.consoleLog({ a: 0, b: { c: 1 } }, 'info', 'record');
  ipc.consoleLog({ token: 'abc' }, 'error');
  expect(shell.sent.map(({ values }) => values[0])).toEqual([
    { cont: '【本地录制】----a:0,b:{"c":1},', type: 'info' },
    { cont: { token: '***' }, type: 'error' },
  ]);
  expect(shell.settings.autoReport).toBeUndefined();

  ipc.consoleLog({ step: 'stop' }, 'error', 'classOver');
  expect(shell.settings.autoReport).toBe(true);

  // An error has become text before the tag is looked at, so it takes the untagged way and gets no
  // prefix.
  ipc.consoleLog(new Error('No camera'), 'error', 'classOver');
  expect(shell.sent.at(-1)!.values).toMatchObject([{ cont: expect.stringContaining('Error: No camera') }]);
});

test('messages reach the window that is open now', () => {
  const ipc = new BridgeBase();
  // No id is known for the window yet, so `file_1` is dropped, not kept for later. The id is read
  // again at each send, which is why `file_3` goes to 8.
  ipc.sendToEntrance('file_1');
  shell.settings.currentWindowIds = { entrance: 3 };
  ipc.sendToEntrance('file_2');
  shell.settings.currentWindowIds = { entrance: 8 };
  ipc.sendToEntrance('file_3');
  expect(shell.sent).toEqual([
    { to: 3, channel: 'uploadFile', values: ['file_2'] },
    { to: 8, channel: 'uploadFile', values: ['file_3'] },
  ]);
});

test('subscriptions end on request, and a question can be answered', () => {
  const ipc = new BridgeBase();
  const heard = vi.fn();
  const stop = ipc.registerIpcEvent('updateDownloadProgress', heard);
  ipc.registerIpcEventOnce('fullScreen', heard);
  // Only the underscored variant hands over the event, whose `senderId` is the 5 given to
  // `receive` below.
  ipc._registerIpcEvent('member-list-initialized', ({ senderId }) =>
    ipc.sendToWindowId(senderId, 'member-list-initialized', { users: {} }),
  );
  shell.receive('updateDownloadProgress', [42]);
  shell.receive('fullScreen', [true]);
  stop();
  shell.receive('updateDownloadProgress', [43]);
  shell.receive('fullScreen', [false]);
  shell.receive('member-list-initialized', [{ users: [] }], 5);
  expect(heard.mock.calls).toEqual([[42], [true]]);
  expect(shell.sent).toEqual([{ to: 5, channel: 'member-list-initialized', values: [{ users: {} }] }]);
});

test('only what a section defines is returned, for the environment that runs', () => {
  const ipc = new BridgeBase();
  // `learnReport` isn't defined in this section, so its key is left out of the answer.
  expect(ipc.getConfig('entrance', 'protocol', 'learnReport')).toEqual({ protocol: 'https' });
  shell.config.environment = 'inside';
  expect(ipc.getConfig('entrance', 'protocol')).toEqual({ protocol: 'http' });
  shell.config.platform = 'http://127.0.0.1:5000';
  expect(ipc.getConfig('admin', 'hostname')).toEqual({ hostname: '127.0.0.1:5000' });
});

test('a live finds the record that was entered', () => {
  // The time in the flag varies from run to run, so only its form is checked.
  new EntranceIpc().setLessonData('publicClass', { user_id: 'u_7', alive_id: 'live_1' } as LiveRecord);
  expect(shell.settings).toMatchObject({
    real_user_id: 'u_7',
    liveStreamFlag: expect.stringMatching(/^u_7_\d+$/),
  });
});
