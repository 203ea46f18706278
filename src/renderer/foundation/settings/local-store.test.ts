/*
 * Checks that reads and writes work on one cached copy of the settings, and that "storeChanged"
 * discards it.
 */
import { expect, test, vi } from 'vitest';
import { installFakeShell } from '../testing/fake-shell';
import { LocalStore } from './local-store';

test('settings are asked for once, until another window has written', () => {
  let stored: object = { token: 'a', file_key_list: ['1'] };
  const storeGet = vi.fn(() => structuredClone(stored));
  const shell = installFakeShell({ answers: { storeGet } });

  // Changes only the caller's copy, so the list read below is still `['1']`.
  LocalStore.getSingleData('file_key_list')!.push('2');
  // The JSON round trip drops `avatar`, so its key stays absent.
  LocalStore.setData({ role: 1, avatar: undefined });
  LocalStore.clearData('token');
  expect(LocalStore.getData('token', 'role', 'avatar', 'file_key_list')).toEqual({
    role: 1,
    file_key_list: ['1'],
  });
  expect(storeGet).toHaveBeenCalledOnce();

  stored = { role: 0 };
  shell.receive('storeChanged');
  expect([LocalStore.getSingleData('role'), LocalStore.has('file_key_list')]).toEqual([0, false]);
  expect(storeGet).toHaveBeenCalledTimes(2);
});
