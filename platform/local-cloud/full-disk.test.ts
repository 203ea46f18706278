import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { STORAGE_TOKEN_HEADER } from '../storage/wire';
import { boardAddress, boardHeaders } from '../whiteboard/sync/history';
import { BIG_CLASS_APP_ID } from './app-ids';
import { startTestPlatform, type TestPlatform, type TestUser } from './test-platform';

const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>();
  const open: typeof real.open = (path, ...rest) =>
    real.open(disk.isFull && /\.(part|new)$/.test(String(path)) ? '/dev/full' : path, ...rest);
  const appendFile: typeof real.appendFile = (path, ...rest) =>
    real.appendFile(disk.isFull ? '/dev/full' : path, ...rest);
  return { ...real, open, appendFile };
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
