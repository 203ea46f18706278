/*
 * Runs the settings store on a real temporary folder, fresh for each test, and checks it mostly by
 * opening a second store on the same folder, as a restart would. Writes reach the file a little
 * after setData returns, so a test either awaits flush() or polls. Key stores are fakes handed to
 * openKeyStore, and the tests around them follow the login token: whether it stands in memory, in
 * the file or in the key store.
 */
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { KeyStore } from './key-store';
import { deviceNumber, LocalStore } from './local-store';

let folder: string;
const file = () => join(folder, 'settings.json');
const print = vi.fn();
const open = () => new LocalStore(folder, print);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  print.mockClear();
});
afterEach(() => rmSync(folder, { recursive: true }));

test('settings outlive the program; absent values store nothing', async () => {
  const store = open();
  // The round trip through JSON in setData drops the undefined role, so has('role') is false
  // later.
  store.setData({ role: undefined, bigClass: '{"id":1}', file_key_list: ['a'] });
  // The computed key makes an own property instead of setting the prototype; it has to survive as
  // a plain key in the Map and in the file.
  store.setData({ ['__proto__']: { polluted: true } });
  store.clearData('bigClass');
  await store.flush();

  const next = open();
  expect(next.getData('role', 'bigClass', 'file_key_list')).toEqual({ file_key_list: ['a'] });
  expect(next.has('role')).toBe(false);
  expect(next.has('__proto__')).toBe(true);
  expect(next.getSingleData()).toBe('');
  // The mask cuts the file type bits off the mode and leaves the permissions.
  expect(statSync(file()).mode & 0o777).toBe(0o600);
});

test('values of a wrong type are dropped when they are read and when they are written', async () => {
  // sw is a number and the list holds one, so both go; 0 and false are of the right type and must
  // not be dropped as empty.
  writeFileSync(file(), '{"sw":5,"file_key_list":["a",1],"role":0,"isFirstEnterRoom-1":false}');
  const store = open();
  expect(store.getAll()).toEqual({ role: 0, 'isFirstEnterRoom-1': false });
  expect(print).toHaveBeenCalledWith('error', expect.stringContaining('sw file_key_list'));

  // One call may succeed in part: language is taken, role keeps its old 0, and the result is false
  // because something was dropped.
  const wrong = { role: '0', currentWindowIds: { entrance: 'x' }, language: 'en' } as never;
  expect(store.setData(wrong)).toBe(false);
  expect(store.getAll()).toEqual({ role: 0, language: 'en', 'isFirstEnterRoom-1': false });
});

test('an ended run writes nothing any more: the file is its successor’s', async () => {
  const ended = open();
  await ended.close();
  open().setData({ language: 'en' });
  // After close() this changes memory only, since touch() returns early; a write here would put zh
  // over the successor's en.
  ended.setData({ language: 'zh' });
  await vi.waitFor(() => expect(open().getData('language')).toEqual({ language: 'en' }));
  await ended.flush();
  expect(open().getData('language')).toEqual({ language: 'en' });
});

test('a change reaches the file by itself, and names of keys alone reach the log', async () => {
  open().setData({ nickname: 'Ms Lin' });
  await vi.waitFor(() => expect(JSON.parse(readFileSync(file(), 'utf8'))).toEqual({ nickname: 'Ms Lin' }));
  // Compares the complete list of calls, so a logged value would fail here too.
  expect(print.mock.calls).toEqual([['silly', 'setData nickname']]);
});

test('a power cut in the middle of a write leaves the settings before it', async () => {
  const store = open();
  store.setData({ language: 'en' });
  await store.flush();
  // Reading never looks at the .next file, and the next write truncates it.
  writeFileSync(`${file()}.next`, '{"language":"z');
  expect(open().getData('language')).toEqual({ language: 'en' });
});

test('what a full disk refuses is written when it has room again', async () => {
  // A folder in the place of the file refuses like a full disk.
  mkdirSync(`${file()}.next`);
  const store = open();
  store.setData({ language: 'en' });
  await vi.waitFor(() => expect(print).toHaveBeenCalledWith('error', expect.stringContaining('settings')));
  // Settles when a retry fails at least 2000 ms after the first failure; with a retry about each
  // second, that is the third failure.
  await store.unwritable;
  rmdirSync(`${file()}.next`);
  await vi.waitFor(() => expect(open().getData('language')).toEqual({ language: 'en' }));
});

// The first and last text do not parse; [] does, but an array is no record.
test.each(['{"language":"z', '[]', ''])(
  'a broken file (%j) is kept aside, the store starts empty',
  (text) => {
    writeFileSync(file(), text);
    expect(open().has('language')).toBe(false);
    // The broken file was renamed and nothing has been written since, so it is the folder's one
    // entry.
    const [aside] = readdirSync(folder);
    expect(readFileSync(join(folder, aside!), 'utf8')).toBe(text);
    expect(print).toHaveBeenCalledWith('error', expect.stringContaining(aside!));
  },
);

function fakeKeyStore(write = vi.fn<KeyStore['write']>().mockResolvedValue()) {
  return { read: vi.fn(), write, remove: vi.fn().mockResolvedValue(undefined) };
}

test('a key store keeps the login token out of the file', async () => {
  const keyStore = fakeKeyStore();
  const store = open();
  await store.openKeyStore(async () => ({ keyStore, secret: 'old' }));
  expect(store.getSingleData('token')).toBe('old');
  store.setData({ token: 'new', role: 0 });
  // Waits for the key store first and for the file second, so both can be checked afterwards.
  await store.flush();
  expect(keyStore.write).toHaveBeenCalledWith('new');
  expect(JSON.parse(readFileSync(file(), 'utf8'))).toEqual({ role: 0 });
  store.clearData('token');
  await store.flush();
  expect(keyStore.remove).toHaveBeenCalled();
});

// Columns: the name, what happens during the wait, the token the store then holds, and what the
// key store was last told, undefined for nothing.
test.each<[string, (store: LocalStore) => void, string | undefined, string | undefined]>([
  ['gives its login', () => {}, 'old', undefined],
  ['takes a login made meanwhile', (store) => store.setData({ token: 'new' }), 'new', 'new'],
  ['forgets a login that was ended meanwhile', (store) => store.clearData('token'), undefined, 'removed'],
])('a key store that answers late %s', async (_name, act, token, change) => {
  const store = open();
  let kept: string | undefined;
  const keyStore: KeyStore = {
    read: vi.fn(),
    write: async (secret) => void (kept = secret),
    remove: async () => void (kept = 'removed'),
  };
  let answer!: (opened: { keyStore: KeyStore; secret: string }) => void;
  // openKeyStore calls its opener before its first await, so answer is already set when the next
  // lines run.
  const opening = store.openKeyStore(() => new Promise((resolve) => (answer = resolve)));
  act(store);
  answer({ keyStore, secret: 'old' });
  await opening;
  await store.flush();
  expect([store.getSingleData('token'), kept]).toEqual([token, change]);
  expect(open().getSingleData('token')).toBeUndefined();
});

test('who logs out while the key store is locked is still logged out at the next start', async () => {
  const first = open();
  first.clearData('token');
  // With no key store to tell, the logout is written to the file as an empty token. The next start
  // reads that as a pending logout and calls remove() instead of taking over the old secret.
  await first.close();
  const keyStore = fakeKeyStore();
  const next = open();
  await next.openKeyStore(async () => ({ keyStore, secret: 'old' }));
  await next.flush();
  expect([next.has('token'), keyStore.remove.mock.calls.length]).toEqual([false, 1]);
  expect(readFileSync(file(), 'utf8')).toBe('{}');
});

test('where no key store answers, the log says how the login is kept', async () => {
  await open().openKeyStore(async () => undefined);
  expect(print.mock.calls).toEqual([['warn', expect.stringContaining('not encrypted')]]);
});

test('a key store that refuses loses no login', async () => {
  const store = open();
  // After the refusal the store gives the key store up and touches the file again, this time with
  // the token in it.
  const keyStore = fakeKeyStore(vi.fn().mockRejectedValue(new Error('locked')));
  await store.openKeyStore(async () => ({ keyStore, secret: undefined }));
  store.setData({ token: 'new' });
  await store.flush();
  expect(open().getSingleData('token')).toBe('new');
});

test('the device number is the first real one', () => {
  const address = (family: 'IPv4' | 'IPv6', mac: string) => ({ family, mac }) as never;
  const loopback = address('IPv4', '00:00:00:00:00:00');
  expect(deviceNumber({ lo: [loopback] })).toBe('mac is null');
  // Skips the loopback for its zero address and the first eth0 entry for being IPv6, which leaves
  // bb.
  expect(deviceNumber({ lo: [loopback], eth0: [address('IPv6', 'aa'), address('IPv4', 'bb')] })).toBe('bb');
});
