import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { STORAGE_TOKEN_HEADER } from '../storage/wire';
import { startTestPlatform, type TestPlatform, type TestUser } from './test-platform';

const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>();
  const open: typeof real.open = (path, ...rest) =>
    real.open(disk.isFull && /\.(part|new)$/.test(String(path)) ? '/dev/full' : path, ...rest);
  return { ...real, open };
});

const log = vi.fn();
let platform: TestPlatform;
let teacher: TestUser;
beforeAll(async () => {
  platform = await startTestPlatform({ log });
  teacher = await platform.login('13800000001');
});
afterAll(() => platform.close());

test('whoever sends a file to a full disk hears at once why it is refused, and can send it later', async () => {
  const { credentials } = await teacher.get('other/qv.big_class.class.get_cos_token');
  const send = async () => {
    const response = await fetch(`${platform.cloud.origin}/local/storage/files-1/big_class/un_t1/a.txt`, {
      method: 'PUT',
      headers: { [STORAGE_TOKEN_HEADER]: credentials.sessionToken },
      body: 'x'.repeat(5_000_000),
    });
    return [response.status, (await response.json()).Code];
  };
  disk.isFull = true;
  expect(await send()).toEqual([507, 'InsufficientStorage']);
  disk.isFull = false;
  expect(await send()).toEqual([200, undefined]);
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
