import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { FILE_HEADERS, IM_FILES_PATH } from '../im/wire';
import { RECORDER_HEADERS, RECORDING_PATH } from '../recording/wire';
import { STORAGE_TOKEN_HEADER } from '../storage/wire';
import { boardAddress, boardHeaders } from '../whiteboard/sync/history';
import { BIG_CLASS_APP_ID } from './app-ids';
import { startTestPlatform, type TestPlatform, type TestUser } from './test-platform';

const disk = vi.hoisted(() => ({ isFull: false, free: 50_000_000_000 }));
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>();
  const open: typeof real.open = (path, ...rest) =>
    real.open(disk.isFull && /\.(part|new)$/.test(String(path)) ? '/dev/full' : path, ...rest);
  const appendFile: typeof real.appendFile = (path, ...rest) =>
    real.appendFile(disk.isFull ? '/dev/full' : path, ...rest);
  const statfs = () => ({ bsize: 1000, blocks: 200_000_000, bavail: disk.free / 1000 });
  return { ...real, open, appendFile, statfs };
});

const log = vi.fn();
let platform: TestPlatform;
let teacher: TestUser;
beforeAll(async () => {
  platform = await startTestPlatform({ log });
  teacher = await platform.login('13800000001');
});
afterAll(() => platform.close());

test.each([10, 5_000_000])(
  '%i bytes for a full disk are refused with the reason, and taken later',
  async (size) => {
    const { credentials } = await teacher.get('other/qv.big_class.class.get_cos_token');
    const send = async () => {
      const response = await fetch(`${platform.cloud.origin}/local/storage/files-1/big_class/un_t1/a.txt`, {
        method: 'PUT',
        headers: { [STORAGE_TOKEN_HEADER]: credentials.sessionToken },
        body: 'x'.repeat(size),
        signal: AbortSignal.timeout(5_000),
      });
      return [response.status, (await response.json()).Code];
    };
    disk.isFull = true;
    expect(await send()).toEqual([507, 'InsufficientStorage']);
    disk.isFull = false;
    expect(await send()).toEqual([200, undefined]);
  },
);

test('the last gigabyte takes no files, and what a class needs to go on', async () => {
  const { self } = await teacher.get('base/qv.big_class.initialize', { lesson_id: '1001' });
  const { user_id, user_sign, channel_id } = await teacher.get('base/qv.big_class.local_user_sign', {
    lesson_id: '1001',
  });
  const { credentials } = await teacher.get('other/qv.big_class.class.get_cos_token');
  const server = platform.cloud.origin;
  const board = { server, classId: '901001', appId: BIG_CLASS_APP_ID, userId: self.user_id };
  const drawer = boardHeaders({ ...board, signature: self.sign });
  const files: [address: string, method: string, headers: Record<string, string>][] = [
    [`${server}/local/storage/f/b.txt`, 'PUT', { [STORAGE_TOKEN_HEADER]: credentials.sessionToken }],
    [
      `${boardAddress({ ...board, signature: '' })}/files`,
      'POST',
      { ...drawer, 'content-type': 'image/png' },
    ],
    [`${boardAddress({ ...board, signature: '' })}/documents?name=a.pdf`, 'POST', drawer],
    [
      `${server}${IM_FILES_PATH}`,
      'POST',
      {
        [FILE_HEADERS.app]: BIG_CLASS_APP_ID,
        [FILE_HEADERS.user]: self.user_id,
        [FILE_HEADERS.signature]: self.sign,
      },
    ],
    [
      `${server}${RECORDING_PATH}${channel_id}/1?at=0`,
      'PUT',
      { [RECORDER_HEADERS.userId]: user_id, [RECORDER_HEADERS.signature]: user_sign },
    ],
  ];
  const sendAll = () =>
    Promise.all(
      files.map(async ([address, method, headers]) => {
        return (await fetch(address, { method, headers, body: 'x' })).status;
      }),
    );
  disk.free = 1_000_000_000;
  expect(await sendAll()).toEqual([507, 507, 507, 507, 507]);
  const rename = { lesson_id: '1001', nickname: '林老师' };
  expect((await teacher.ask('manage/qv.big_class.update_nickname', rename)).code).toBe(0);
  disk.free = 2_000_000_000;
  expect(await sendAll()).not.toContain(507);
});

test('a command that could not be stored is no success, and is stored as soon as there is room', async () => {
  const rename = { material_id: 'm_demo1', title: '新名字.pdf' };
  const ask = async (path: string, fields: Record<string, string>) =>
    (
      await fetch(`${platform.cloud.origin}/${path}?token=${teacher.token}`, {
        method: 'POST',
        body: new URLSearchParams(fields),
      })
    ).status;
  disk.isFull = true;
  expect(await ask('user/qv.big_class.user.edit_courseware', rename)).toBe(507);
  expect(log).toHaveBeenCalledWith('warn', expect.stringContaining('could not be stored'));
  const list = { page: '1', page_size: '8' };
  expect(await ask('user/qv.big_class.user.courseware_list', list)).toBe(200);
  disk.isFull = false;
  await ask('user/qv.big_class.user.courseware_list', list);
  await platform.restart();
  const { list: files } = await teacher.get('user/qv.big_class.user.courseware_list', list);
  expect(files.map(({ file_name }: { file_name: string }) => file_name)).toContain(rename.title);
});

test('a drawing that could not be stored is sent again, and then stands on the board for good', async () => {
  const { self } = await teacher.get('base/qv.big_class.initialize', { lesson_id: '1001' });
  const draw = async () => {
    const { origin: server } = platform.cloud;
    const access = {
      server,
      classId: '901001',
      appId: BIG_CLASS_APP_ID,
      userId: self.user_id,
      signature: self.sign,
    };
    const page = { action: 101, fid: '#DEFAULT', id: 'a#DEFAULT' };
    const body = JSON.stringify({
      records: [{ seq: ['a', 1], value: { boardId: '#DEFAULT', actions: [page] } }],
    });
    const answer = await fetch(`${boardAddress(access)}/records`, {
      method: 'POST',
      headers: boardHeaders(access),
      body,
    });
    return answer.status;
  };
  disk.isFull = true;
  expect(await draw()).toBe(503);
  disk.isFull = false;
  expect(await draw()).toBe(200);
  await platform.restart();
  expect((await platform.hook('board?classId=901001')).records).toHaveLength(1);
});
