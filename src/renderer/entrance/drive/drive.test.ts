// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick, ref } from 'vue';
import { FileStates, UploadRecords, type ListedFile } from '@foundation/courseware';
import { isConfirmed, toast } from '@foundation/ui';
import type { PutCallback, PutOptions, StorageError } from '@platform/storage';
import { SILENCE, startEntrance } from '../testing/entrance';
import { useDrive } from './use-drive';

/**
 * Uploads that the fake storage has been handed and not yet answered. Hoisted, because vi.mock
 * moves above the imports.
 */
const storage = vi.hoisted(() => ({ puts: [] as { options: PutOptions; callback: PutCallback }[] }));
// Nothing leaves the test: putObject only notes its arguments, and a test plays the storage by
// calling the callback.
vi.mock('@foundation/cloud', () => ({
  openCloud: () => ({
    createStorage: async () => ({
      putObject: (options: PutOptions, callback: PutCallback) => storage.puts.push({ options, callback }),
    }),
  }),
}));
// The rest of the library stays real. Questions are answered with yes unless a test says
// otherwise.
vi.mock('@foundation/ui', async (load) => ({
  ...(await load<object>()),
  isConfirmed: vi.fn(async () => true),
  toast: { error: vi.fn(), warning: vi.fn(), success: vi.fn() },
}));

const { UPLOADING, UPLOAD_FAILED, TRANSCODING, READY } = FileStates;
const accept = { Location: 'http://files/1' };
const refuse = (Code: string) => ({ Code }) as StorageError;

/**
 * A file that is ready, with its pages made; tests override only the fields they are about.
 */
const listed = (id: string, fields: Partial<ListedFile> = {}): ListedFile => ({
  id,
  material_id: id,
  file_name: `${id}.pdf`,
  file_url: `http://files/${id}.pdf`,
  file_size: 12,
  state: 0,
  deal_state: 2,
  page_count: 3,
  result_url: `http://pages/${id}/`,
  resolution: '',
  task_id: '',
  ...fields,
});

/** The drive on a platform that pages as the real one does; the storage answers when the test says so. */
function startDrive(files: ListedFile[] = [], settings = {}) {
  // While isDown is set, only the list fails. A value in lost spoils just the next change: with
  // 'request' it is never made, with 'answer' it is made but the caller sees a failure all the
  // same.
  const platform = { files, isDown: false, lost: '' as '' | 'request' | 'answer' };
  function obey(change: () => void): void {
    const { lost } = platform;
    // Cleared before the throw, so that another try gets through.
    platform.lost = '';
    if (lost !== 'request') change();
    if (lost) throw SILENCE;
  }
  const entrance = startEntrance(
    {
      'user.courseware_list'({ keyword = '', upload_num, page, page_size }) {
        if (platform.isDown) throw SILENCE;
        const found = platform.files.filter(({ file_name }) => file_name.includes(keyword));
        // Unfinished uploads take the first places, so the files move back by their number. With 8
        // files, one upload and pages of 8, page 1 ends at 7 and holds files 0 to 6, and page 2
        // holds the one that is left.
        const end = Number(page) * Number(page_size) - Number(upload_num);
        return {
          list: found.slice(Math.max(0, end - Number(page_size)), Math.max(0, end)),
          total: found.length,
        };
      },
      'class.get_cos_token': () => ({ cos_bucket: 'files', cos_app_id: '1', credentials: {} }),
      'user.get_material_summary': () => ({ use_capacity: 1, available_capacity: 150, own_capacity: 200 }),
      'user.upload_courseware'(fields) {
        const file_id = fields['data[material_property][file_id]'];
        const { 'data[title]': file_name, 'data[url]': file_url } = fields;
        // A new file starts in deal_state 1, which the drive shows as TRANSCODING, until a test
        // sets it to 2.
        const fresh = { file_name, file_url, material_property: { file_id }, deal_state: 1 };
        obey(() => platform.files.unshift(listed(`m${platform.files.length}`, fresh)));
      },
      'user.edit_courseware': ({ material_id, title }) =>
        obey(() => (platform.files.find(({ id }) => id === material_id)!.file_name = title!)),
      'user.del_courseware': (fields) => {
        // The ids are read from the values alone, whatever the fields are called.
        const ids = Object.values(fields);
        obey(() => (platform.files = platform.files.filter(({ id }) => !ids.includes(id!))));
      },
    },
    { user_is_bindPhone: true, showFileDishWarningTip: false, ...settings },
  );
  const isOpen = ref(true);
  const drive = entrance.enter(() =>
    useDrive(
      () => isOpen.value,
      () => true,
    ),
  );
  // Reads the rows anew at each call, so it can be polled inside waitFor.
  const states = () => drive.rows.value.map(({ fileName, state }) => [fileName, state]);
  return { ...entrance, platform, drive, isOpen, states };
}

/**
 * The size is only claimed, by a property that hides the real one, so a file of 200 MB costs no
 * memory.
 */
const file = (name: string, size = 4) => {
  const made = new File([name], name);
  Object.defineProperty(made, 'size', { value: size });
  return made;
};
/**
 * Waits for the next upload and takes it out of the queue, so calls in a row give uploads in the
 * order they went out.
 */
const nextPut = () =>
  vi.waitFor(() => storage.puts.shift() ?? Promise.reject(new Error('Nothing is uploaded')));

// Only these four are faked; promises still settle by themselves. While they are faked, waitFor
// moves the clock forward at each check.
beforeEach(() =>
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] }),
);
// The counts of toast calls have to start from zero in each test; clearing keeps the
// implementations given above.
afterEach(() => {
  storage.puts = [];
  vi.useRealTimers();
  vi.clearAllMocks();
});

test('an upload that the storage refuses at first becomes a file, and its pages come by themselves', async () => {
  const { drive, states, shell, platform } = startDrive();
  await drive.fileUpload([file('Fractions.pptx')]);
  // This refusal is followed by a second put without anybody asking, unlike the NetworkError of
  // the next test.
  (await nextPut()).callback(refuse('AccessDenied'));
  const { options, callback } = await nextPut();
  // 42.9 percent is stored as 42, so progress is cut off and not rounded.
  options.onProgress?.({ percent: 0.429 });
  expect(states()).toEqual([['Fractions.pptx', UPLOADING]]);
  const [key] = shell.settings.file_key_list!;
  expect(shell.settings[key!]).toMatchObject({
    fileKey: key,
    state: UPLOADING,
    progress: 42,
    fileSize: 4 / 1024,
  });

  callback(null, accept);
  await vi.waitFor(() => expect(states()).toEqual([['Fractions.pptx', TRANSCODING]]));
  // A finished upload leaves neither its key nor its record in the settings.
  expect([shell.settings.file_key_list, shell.settings[key!]]).toEqual([[], undefined]);
  platform.files[0]!.deal_state = 2;
  vi.advanceTimersByTime(10_000);
  await vi.waitFor(() => expect(states()).toEqual([['Fractions.pptx', READY]]));
});

test('a broken upload waits for another try, which a class can ask for too', async () => {
  const { drive, states, shell } = startDrive();
  await drive.fileUpload([file('a.pdf')]);
  // The first round retries from the drive itself, the second through the uploadFile message that
  // a class sends.
  for (const retry of [drive.retryFile, (key: string) => shell.receive('uploadFile', [key])]) {
    (await nextPut()).callback(refuse('NetworkError'));
    await vi.waitFor(() => expect(states()).toEqual([['a.pdf', UPLOAD_FAILED]]));
    retry(drive.rows.value[0]!.fileKey);
    // Checked without waiting: the row has to change within the call.
    expect(states()).toEqual([['a.pdf', UPLOADING]]);
  }
  (await nextPut()).callback(null, accept);
  await vi.waitFor(() => expect(states()).toEqual([['a.pdf', TRANSCODING]]));
});

test('an upload that is deleted while the connection is lost never becomes a file', async () => {
  const { drive, platform, asked } = startDrive();
  await drive.fileUpload([file('a.pdf')]);
  const { callback } = await nextPut();
  // The storage has the file, but its registration is lost and the list can't be loaded either.
  Object.assign(platform, { isDown: true, lost: 'request' });
  callback(null, accept);
  await vi.waitFor(() => expect(asked('user.upload_courseware')).toHaveLength(1));
  await drive.deleteFile(drive.rows.value[0]!);
  platform.isDown = false;
  // Time enough for a late registration, which would now succeed and bring the file back.
  await vi.advanceTimersByTimeAsync(10_000);
  expect([drive.rows.value, platform.files]).toEqual([[], []]);
});

test('many files go out three at a time, and what is deleted meanwhile is never registered', async () => {
  const { drive, platform, shell } = startDrive();
  const names = ['1.pdf', '2.pdf', '3.pdf', '4.pdf', '5.pdf'];
  await drive.fileUpload(names.map((name) => file(name)));
  expect(storage.puts).toHaveLength(3);
  // The fourth file is still waiting for its turn, so it is never handed to the storage.
  await drive.deleteFile(drive.rows.value[3]!);
  // A class deletes it by taking it from the list.
  shell.settings.file_key_list = shell.settings.file_key_list!.slice(1);
  // Four answers for five files: 1, 2 and 3 are already out, and 5 follows. The storage accepts
  // 1.pdf too, yet it must not be registered, as its key has left the list.
  for (let count = 0; count < 4; count++) (await nextPut()).callback(null, accept);
  await vi.waitFor(() =>
    expect(platform.files.map((one) => one.file_name).sort()).toEqual(['2.pdf', '3.pdf', '5.pdf']),
  );
  await vi.waitFor(() => expect(drive.rows.value).toHaveLength(3));
});

test.each([
  ['a too large picture', [file('a.png', 5_242_881)], '图片文件大小超过5M，请重新选择', 0],
  ['a picture of just the right size', [file('a.PNG', 5_242_880)], undefined, 1],
  ['an unknown kind', [file('a.exe')], '文件类型不能为 exe', 0],
  [
    'a folder of them',
    ['1.exe', '2.exe', '3.exe', '4.exe'].map((name) => file(name)),
    '文件类型不能为 exe (1.exe, 2.exe, 3.exe 等 4 个文件)',
    0,
  ],
  ['the same file twice', [file('a.pdf'), file('a.pdf')], '该文件正在上传中 (a.pdf)', 1],
  [
    'more than there is room for',
    [file('a.pdf'), file('b.mp4', 2e8), file('c.pdf')],
    '我的文件盘最多存储20GB文件 (b.mp4)，另有 1 个文件未上传',
    1,
  ],
])('%s', async (_name, chosen, complaint, uploads) => {
  const { drive } = startDrive();
  // The case with b.mp4 needs the platform's 150 MB: 2e8 bytes are about 191 MB. The file after it
  // isn't tried, although it would fit.
  await vi.waitFor(() => expect(drive.capacity.value.available_capacity).toBe(150));
  await drive.fileUpload(chosen);
  // One message at most, even when several files are refused for the same reason.
  expect(vi.mocked(toast.error).mock.calls).toEqual(complaint ? [[complaint]] : []);
  await vi.waitFor(() => expect(storage.puts).toHaveLength(uploads));
});

test('uploads of an earlier run are named when the drive opens, and gone', () => {
  const { shell } = startDrive([], { file_key_list: ['file_1'], file_1: { fileName: 'Lost.pptx' } });
  // No waiting is needed, because the drive is open from the start and its watcher runs at once.
  expect(vi.mocked(toast.warning).mock.calls[0]![0]).toContain('Lost.pptx');
  expect(shell.settings).toMatchObject({ file_key_list: [] });
  expect(shell.settings).not.toHaveProperty('file_1');
});

test.each([
  ['a logout, which has asked', {}, undefined],
  ['a login that the server has ended', { token: 'ended' }, 'Lost.pdf'],
])('uploads end with %s', async (_name, settings, named) => {
  const { drive, enter, asked } = startDrive([], settings);
  await drive.fileUpload([file('Lost.pdf')]);
  const { callback } = await nextPut();
  drive.leave();
  // Leaving has to stop the uploads; a record may stay, but not as one that is still running.
  expect(UploadRecords.all().filter(({ state }) => state === UPLOADING)).toEqual([]);
  const open = () => true;
  // A second drive in the same entrance finds what the first one left. Only with a token are the
  // names kept for it.
  enter(() => useDrive(open, open));
  // The storage answers after the drive has gone, and nothing may be registered any more.
  callback(null, accept);
  await vi.advanceTimersByTimeAsync(100);
  expect(asked('user.upload_courseware')).toEqual([]);
  expect(vi.mocked(toast.warning).mock.calls[0]?.[0]).toEqual(named && expect.stringContaining(named));
});

test('pages count unfinished uploads, end a search, and the last one goes with its last file', async () => {
  const { drive, states } = startDrive(Array.from({ length: 8 }, (_, index) => listed(`f${index}`)));
  const names = () => states().map(([name]) => name);
  await vi.waitFor(() => expect(names()).toHaveLength(8));
  await drive.fileUpload([file('new.pdf')]);
  // Nine entries on pages of eight: the upload comes first and pushes f7 to page 2.
  expect([names()[0], names().length, drive.total.value]).toEqual(['new.pdf', 8, 9]);

  await drive.open({ keyword: 'f7', page: 1 });
  expect(names()).toEqual(['f7.pdf']);
  // Opening a page without a keyword drops the search, so this is page 2 of everything.
  await drive.open({ page: 2 });
  expect([names(), drive.keyword.value]).toEqual([['f7.pdf'], '']);
  await drive.deleteFile(drive.rows.value[0]!);
  // Page 2 is empty after the deletion, so the drive goes back to page 1, where the upload and
  // seven files fill all eight places.
  expect([drive.currentPage.value, names().length, names()[0]]).toEqual([1, 8, 'new.pdf']);
});

test('ticked files are deleted together, after a question', async () => {
  const { drive, asked } = startDrive([listed('a'), listed('b'), listed('c')]);
  await vi.waitFor(() => expect(drive.rows.value).toHaveLength(3));
  drive.ticked.value = ['a', 'c'];
  // Holds for one question; the next falls back to yes.
  vi.mocked(isConfirmed).mockResolvedValueOnce(false);
  await drive.deleteMutiple();
  expect(asked('user.del_courseware')).toEqual([]);
  await drive.deleteMutiple();
  expect(isConfirmed).toHaveBeenLastCalledWith(
    expect.objectContaining({ title: '确定删除所选的2个文件吗？' }),
  );
  expect(drive.rows.value.map(({ fileKey }) => fileKey)).toEqual(['b']);
});

test('a deleted file is gone, also when the list fails just then', async () => {
  const { drive, platform } = startDrive([listed('a'), listed('b')]);
  await vi.waitFor(() => expect(drive.rows.value).toHaveLength(2));
  const deletion = drive.deleteFile(drive.rows.value[0]!);
  // The deletion itself still succeeds, as isDown only stops the list. The row and the total have
  // to be right without a fresh answer.
  platform.isDown = true;
  await deletion;
  expect([drive.rows.value.map(({ fileKey }) => fileKey), drive.total.value]).toEqual([['b'], 1]);
});

test.each([
  ['Lesson.pptx', 'Lesson', ' Unit 1 ', 'Unit 1.pptx'],
  ['a.b.pdf', 'a', 'x', 'x.pdf'],
  ['a.b.pdf', 'a', 'a', undefined],
  ['a.pdf', 'a', ' ', undefined],
])('%s opens as "%s" and, left with "%s", becomes %s', async (file_name, offered, typed, title) => {
  const { drive, asked } = startDrive([listed('f', { file_name })]);
  await vi.waitFor(() => expect(drive.rows.value).toHaveLength(1));
  drive.renameFile(drive.rows.value[0]!);
  // The name is offered up to its first dot, while the ending is what follows the last: a.b.pdf
  // offers a, and x makes it x.pdf.
  expect(drive.rename.value).toBe(offered);
  drive.rename.value = typed;
  await drive.renameBlur(drive.rows.value[0]!);
  // A blank or unchanged name sends nothing, so leaving a.b.pdf untouched doesn't cost it the
  // middle part.
  expect(asked('user.edit_courseware').map((fields) => fields.title)).toEqual(title ? [title] : []);
  expect(drive.renamedKey.value).toBe('');
});

test('a list that cannot be loaded says so and comes back by itself', async () => {
  const { drive, platform, isOpen } = startDrive([listed('a')]);
  await vi.waitFor(() => expect(drive.rows.value).toHaveLength(1));
  platform.isDown = true;
  await drive.reloadFileList();
  expect(toast.error).toHaveBeenCalledWith('网络异常，请检查网络');
  expect(toast.success).not.toHaveBeenCalled();
  // The rows loaded earlier stay in view while the list fails.
  expect(drive.rows.value).toHaveLength(1);
  // Straight after the first, so it is turned down as too frequent.
  await drive.reloadFileList();
  expect(toast.error).toHaveBeenLastCalledWith('操作过于频繁，请稍后再试');
  // The drive is closed, so the recovery can't come from opening it again.
  isOpen.value = false;
  await nextTick();
  platform.isDown = false;
  await vi.advanceTimersByTimeAsync(10_000);
  await vi.waitFor(() => expect(drive.failure.value).toBe(''));
});

test.each(['request', 'answer'] as const)(
  'a file is added once and renamed when the %s is lost',
  async (lost) => {
    const { drive, states, platform } = startDrive();
    platform.lost = lost;
    await drive.fileUpload([file('a.pdf')]);
    (await nextPut()).callback(null, accept);
    await vi.waitFor(() => expect(states()).toEqual([['a.pdf', TRANSCODING]]));
    // With a lost answer the file is already registered, and registering it again would make two.
    expect(platform.files).toHaveLength(1);

    platform.lost = lost;
    drive.renameFile(drive.rows.value[0]!);
    drive.rename.value = 'b';
    await drive.renameBlur(drive.rows.value[0]!);
    expect(states()).toEqual([['b.pdf', TRANSCODING]]);

    // The file is gone although the call failed, so the user must not see an error.
    platform.lost = 'answer';
    await drive.deleteFile(drive.rows.value[0]!);
    expect([states(), vi.mocked(toast.error).mock.calls]).toEqual([[], []]);
  },
);
