// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal, SILENCE } from '@foundation/testing/page-stage';
import { openLive } from '../../testing/open-live';
import { keeperOn } from '../../testing/upload-disk';
import type { SystemRecord } from '../chat/records';
import type { KeptUpload } from './kept-uploads';
import { MaterialUploads } from './material-uploads';
import type { Material } from './materials';

const UPLOAD = '/_alive/client/upload_file';
const MEGABYTE = 1024 * 1024;
/**
 * Sets the size without any content, so that a file of 101 MB takes no memory.
 */
const file = (name: string, bytes = 4) => Object.defineProperty(new File([], name), 'size', { value: bytes });

let live: ReturnType<typeof openLive>;
let library: object[];
/**
 * Tests replace `register`, `list` and `tell` on the way; the answers below look them up at each
 * call, so the change counts from the next request.
 */
let register: (record: object) => unknown;
let list: () => object[];
/** Ends of the transfers under way, by the name of the file. */
let transfers: Record<string, { resolve(address: string): void; reject(error: Error): void }>;
let disk: Map<string, KeptUpload<string>>;
let told: SystemRecord[];
let tell: (record: SystemRecord) => void;
let added: Material[];
/** What the teacher reads, in order. */
let notices: string[];

/**
 * Each call makes new `MaterialUploads` on the same `disk`, which is how a test lets a later
 * window find the uploads of an earlier one.
 */
function openWindow(): MaterialUploads {
  const uploads = new MaterialUploads(live.services, keeperOn(disk));
  uploads.on('added', (material) => added.push(material));
  uploads.on('refused', (reasons) => notices.push(reasons));
  uploads.on('failed', (reason) => notices.push(reason));
  uploads.on('picturesComplete', () => notices.push('complete'));
  return uploads;
}

beforeEach(() => {
  vi.useFakeTimers();
  [library, transfers, disk, told, added, notices] = [[], {}, new Map(), [], [], []];
  tell = (record) => void told.push(record);
  list = () => library;
  register = (record) => {
    // Ids follow the library's length: the first record is `l_0`, but `l_1` where a test has put
    // one there before.
    const id = `l_${library.length}`;
    library.push({ ...record, file_id: id, server_id: id });
    return library.at(-1);
  };
  live = openLive({
    answers: {
      [UPLOAD]: (fields) =>
        register({ file_name: fields['bizData[file_name]'], file_size: fields['bizData[file_size]'] }),
      '/_alive/client/get_material_list': () => list(),
    },
    services: {
      uploads: {
        // A transfer stays open until the test ends it. Another one for the same name replaces the
        // entry, so only the latest can be ended.
        store: ({ name }) => new Promise((resolve, reject) => (transfers[name] = { resolve, reject })),
      },
      quorvoTim: { sendSysIm: async (record) => tell(record) },
    },
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
});

/**
 * Lets pending promises and timers that are due run without moving the clock, so longer pauses
 * between attempts stay open.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const states = ({ shown }: MaterialUploads) => shown.map(({ name, state }) => `${name} ${state}`);

test('an upload goes on in the next window of the live, and others are told of it once the line is back', async () => {
  openWindow().start('file', [file('notes.PDF', MEGABYTE / 2)]);
  await settle();

  const uploads = openWindow();
  await uploads.resume();
  await settle();
  expect(states(uploads)).toEqual(['notes.PDF uploading']);
  const reach = tell;
  // Fails once and puts the working function back first, so the next attempt gets through.
  tell = () => {
    tell = reach;
    throw new Error('No connection');
  };
  // Ends the transfer of the second window, which replaced the first one's entry; that one stays
  // open, so the single record comes from the resumed upload.
  transfers['notes.PDF']!.resolve('http://files/notes.pdf');
  await vi.advanceTimersByTimeAsync(3000);
  expect([uploads.shown.length, disk.size, library.length]).toEqual([0, 0, 1]);
  // Half a megabyte in bytes comes out as 0.5, and the capital suffix still gives type 1.
  expect(added).toMatchObject([{ id: 'l_0', name: 'notes.PDF', megabytes: 0.5, type: 1 }]);
  const notice = { system_type: 2, system_action: 'upload_file_report', file_id: 'l_0', file_size: 0.5 };
  expect(told).toMatchObject([notice]);
});

// In the first case the record is in the library although the request failed, so a second request
// would double it. In the second nothing was recorded and a second request is needed.
test.each([
  ['its answer is lost', true, 1],
  ['it never arrives', false, 2],
])('a registration is made once, also when %s', async (_how, arrives, requests) => {
  // Another file of that name and size is none.
  library.push({ file_id: 'old', file_name: 'notes.pdf', file_size: 4 });
  const take = register;
  register = (record) => {
    // Put back before the throw, so that only the first registration meets silence.
    register = take;
    if (arrives) take(record);
    throw SILENCE;
  };
  openWindow().start('file', [file('notes.pdf', 4096)]);
  await settle();
  transfers['notes.pdf']!.resolve('http://files/notes.pdf');
  await vi.advanceTimersByTimeAsync(10_000);
  expect([library.length, added.map(({ id }) => id)]).toEqual([2, ['l_1']]);
  expect(live.asked(UPLOAD)).toHaveLength(requests);
});

test('what is saved anew while it waits arrives as it was chosen', async () => {
  // Answers with a file of another name, which shows that the transfer takes the disk's copy and
  // not the chosen file.
  const find = async (key: string) => ({ ...disk.get(key)!, file: file('copy of notes.pdf') });
  new MaterialUploads(live.services, { ...keeperOn(disk), find }).start('file', [file('notes.pdf')]);
  await settle();
  expect(Object.keys(transfers)).toEqual(['copy of notes.pdf']);
});

test('all that the library refuses of one choice is told at once, with its names', () => {
  openWindow().start('file', [file('a.txt'), file('b.gif'), file('big.pdf', 101 * MEGABYTE)]);
  expect(notices).toHaveLength(1);
  // Names with the same reason stand together before it, and the reasons are joined into one
  // notice. Nothing is awaited, so the refusal must come within `start` itself.
  expect(notices[0]).toMatch(/^a.txt、b.gif：仅支持.*; big.pdf：文件大小超过/);
});

test('a failed upload is told and can be tried again, from where it was', async () => {
  const take = register;
  // Stays in force through the first two attempts: the first fails in the transfer and never gets
  // here, the second has its file stored and fails here.
  register = () => {
    throw refusal(5, 'The library is full');
  };
  const uploads = openWindow();
  uploads.start('file', [file('notes.pdf')]);
  await settle();
  transfers['notes.pdf']!.reject(new Error('refused'));
  await settle();
  expect(states(uploads)).toEqual(['notes.pdf failed']);
  expect(notices).toEqual(['上传失败，请重新上传 (notes.pdf)']);

  uploads.retry(uploads.shown[0]!.key);
  await settle();
  transfers['notes.pdf']!.resolve('http://files/notes.pdf');
  await settle();
  expect(states(uploads)).toEqual(['notes.pdf failed']);

  // With the old entries gone, a new transfer would show up as a key. The empty list at the end
  // proves that the third attempt only registered.
  [register, transfers] = [take, {}];
  uploads.retry(uploads.shown[0]!.key);
  await settle();
  expect([states(uploads), library.length, Object.keys(transfers)]).toEqual([[], 1, []]);
});

test('a file that the storage has does not travel again when the library gives no list', async () => {
  // Refuses the first request for the list and answers the later ones.
  list = () => {
    list = () => library;
    throw refusal(5, 'Too busy');
  };
  const uploads = openWindow();
  uploads.start('file', [file('notes.pdf')]);
  await settle();
  transfers['notes.pdf']!.resolve('http://files/notes.pdf');
  await settle();
  expect(states(uploads)).toEqual(['notes.pdf failed']);
  // No transfer is ended after this, so the upload can finish only by using the address it already
  // has.
  uploads.retry(uploads.shown[0]!.key);
  await settle();
  expect([states(uploads), library.length]).toEqual([[], 1]);
});

test('pictures are complete once none has failed', async () => {
  const uploads = openWindow();
  uploads.start('image', [file('a.png'), file('b.png')]);
  await settle();
  // One picture fails and the other arrives, so the choice is settled but not complete.
  transfers['a.png']!.reject(new Error('refused'));
  transfers['b.png']!.resolve('http://files/b.png');
  await settle();
  expect([states(uploads), added.length]).toEqual([['a.png failed'], 1]);
  expect(notices).not.toContain('complete');
  uploads.retry(uploads.shown[0]!.key);
  await settle();
  transfers['a.png']!.resolve('http://files/a.png');
  await settle();
  // The retry completes the choice, and this is told once, not for each picture.
  expect(notices.filter((notice) => notice === 'complete')).toHaveLength(1);
});

test('a cancelled upload never comes into the library', async () => {
  const uploads = openWindow();
  uploads.start('file', [file('notes.pdf')]);
  await settle();
  uploads.cancel(uploads.shown[0]!.key);
  // The stored address arrives after the cancelling, as it would from a transfer that was nearly
  // through; it must lead neither to a registration nor to a notice.
  transfers['notes.pdf']!.resolve('http://files/notes.pdf');
  await settle();
  expect([uploads.shown.length, disk.size, library]).toEqual([0, 0, []]);
  expect(notices).toEqual([]);
});

// Each row breaks one rule of `refusalOf`. The sizes lie at the limits: one byte over 100 MB for
// sound, exactly 10 MB for a picture.
test.each([
  ['file', file('notes'), '仅支持word、ppt、excel、pdf格式，请选择正确的文件格式'],
  ['file', file('a,b.pdf'), '文件名不能包含: * ? , < > \' " \\ 等字符'],
  ['audio', file('song.mp3', 100 * MEGABYTE + 1), '音频大小超过 100M，请重新上传'],
  ['image', file('photo.png', 10 * MEGABYTE), '图片大小超过10M了哟~'],
  ['image', file('photo.png', 0), '文件没有内容'],
  ['image', file('photo.bmp'), '请上传图片类型的文件~~支持jpg/jpeg、png、gif'],
] as const)('the library refuses as %s: %o', (kind, given, reason) => {
  const uploads = openWindow();
  uploads.start(kind, [given]);
  // A refused file is never shown as an upload, not even as a failed one.
  expect([states(uploads), notices]).toEqual([[], [reason]]);
});
