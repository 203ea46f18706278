// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FileStates } from '@foundation/courseware';
import { SILENCE } from '@foundation/testing/page-stage';
import { openLive } from '../../testing/open-live';
import { keeperOn } from '../../testing/upload-disk';
import { CoursewareLibrary } from './courseware-library';
import type { KeptUpload } from './kept-uploads';

const MEGABYTE = 1024 * 1024;
/**
 * Carries only a name and a size, so a file of 200 MB costs no memory in a test.
 */
const file = (name: string, size = MEGABYTE) => ({ name, size }) as File;

/**
 * Everything down to the list of failures is set anew before each test, so no test sees the
 * documents or uploads of another.
 */
let live: ReturnType<typeof openLive>;
let library: CoursewareLibrary;
let disk: Map<string, KeptUpload<string>>;
let listed: object[];
/** What becomes of a registration that the server has taken. */
let answer: () => unknown;
/** The end of the upload that runs. */
let upload: { resolve(address: string): void; reject(error: Error): void };

let failures: string[];

/**
 * A second call stands for the next window of the same live: the library is new, while server,
 * disk and list of failures are shared with the one before.
 */
function openWindow(): CoursewareLibrary {
  const opened = new CoursewareLibrary(live.services, keeperOn(disk));
  opened.on('failed', (reason) => failures.push(reason));
  return opened;
}

beforeEach(() => {
  // The library looks again after five seconds; with a simulated clock the tests decide when that
  // time passes.
  vi.useFakeTimers();
  [disk, failures] = [new Map(), []];
  answer = () => ({ file_id: 'm_2', change_to_image_state: 1 });
  listed = [{ file_id: 'm_1', file_name: 'Old.pdf', change_to_image_state: 2, page_count: 3 }];
  live = openLive({
    answers: {
      '/_alive/client/get_courseware_lists': () => ({ lists: listed }),
      '/_alive/client/upload_file': () => {
        // The document enters the list before the answer is made. An answer that throws or never
        // comes therefore means a registration that worked but was not heard of.
        listed.push({ file_id: 'm_2', file_name: 'New.PDF', change_to_image_state: 1 });
        return answer();
      },
    },
    services: {
      uploads: { upload: () => new Promise((resolve, reject) => (upload = { resolve, reject })) },
    },
  });
  library = openWindow();
});
afterEach(() => void vi.useRealTimers());

/**
 * Lets waiting promises run without moving the clock forward, so the five-second look does not
 * start.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const rows = () => library.state.rows.map(({ fileName, state }) => [fileName, state]);

test('an upload outlives a reload of the list, and is watched until it can be used', async () => {
  // Not awaited, since it ends only after the storage has answered, and the test gives that answer
  // further down.
  const end = library.upload(file('New.PDF'));
  await library.load();
  expect(rows()).toEqual([
    ['New.PDF', FileStates.UPLOADING],
    ['Old.pdf', FileStates.READY],
  ]);
  await library.upload(file('Second.pdf'));
  // The second file is refused at once and adds no row: the two rows are the running upload and
  // the old document.
  expect([library.state.rows.length, failures]).toEqual([2, ['请等待当前课件上传完成']]);

  // The upload must have reached the storage by now, because that call is what fills in the two
  // functions used next.
  await settle();
  upload.resolve('http://files/New.PDF');
  await end;
  expect(rows()[0]).toEqual(['New.PDF', FileStates.TRANSCODING]);
  // The entry at index 1 is the one that the registration added; the next look finds it converted.
  Object.assign(listed[1]!, { change_to_image_state: 2 });
  await vi.advanceTimersByTimeAsync(5000);
  expect(rows()[0]).toEqual(['New.PDF', FileStates.READY]);
  // With both documents ready the watching has ended, so a further minute must bring no request.
  const asked = live.asked('/_alive/client/get_courseware_lists').length;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(live.asked('/_alive/client/get_courseware_lists')).toHaveLength(asked);
});

test('an upload that the storage refuses is told, and stands there until the next try', async () => {
  const end = library.upload(file('New.pdf'));
  await settle();
  upload.reject(new Error('The storage gave no credentials'));
  // Resolves in spite of the refusal: the library reports the failure by its event and does not
  // reject.
  await end;
  await library.load();
  expect(rows()[0]).toEqual(['New.pdf', FileStates.UPLOAD_FAILED]);
  expect(failures).toEqual(['课件上传失败，请重试']);

  const retried = library.retry(library.state.rows[0]!);
  await settle();
  upload.resolve('http://files/New.pdf');
  await retried;
  // The name now has the server's spelling, which shows that the listed document has replaced the
  // local row. The empty disk shows that nothing is left to resume.
  expect([rows()[0], disk.size]).toEqual([['New.PDF', FileStates.TRANSCODING], 0]);
});

test('an upload goes on in the next window of the live', async () => {
  void library.upload(file('New.PDF'));
  // The first library is left with its upload pending. When the second one starts again from the
  // disk, its call replaces the functions that end the upload.
  library = openWindow();
  const end = library.resume();
  await settle();
  expect(rows()).toEqual([['New.PDF', FileStates.UPLOADING]]);
  await settle();
  upload.resolve('http://files/New.PDF');
  await end;
  expect([rows().length, disk.size]).toEqual([2, 0]);
});

test('a lost answer makes no second document, and an older one of the same name is none', async () => {
  // Stands in the list before the upload begins, so its id is among those noted beforehand, and
  // the equal name does not make it the new document.
  listed.push({ file_id: 'm_0', file_name: 'New.PDF', change_to_image_state: 2 });
  answer = () => {
    throw SILENCE;
  };
  const end = library.upload(file('New.PDF'));
  await settle();
  upload.resolve('http://files/New.PDF');
  await end;
  expect(library.state.rows.map(({ materialId }) => materialId)).toEqual(['m_2', 'm_0', 'm_1']);
  // The document was found in the list after the silence, so a second registration was not sent.
  expect(live.asked('/_alive/client/upload_file')).toHaveLength(1);
});

test('a window that closes while the library takes the document leaves no second one', async () => {
  // The first window waits for ever at the registration, as if it had been closed there. The next
  // one finds the noted ids on the disk and looks in the list before sending.
  answer = () => new Promise(() => {});
  void library.upload(file('New.PDF'));
  await settle();
  upload.resolve('http://files/New.PDF');
  await vi.advanceTimersByTimeAsync(0);
  library = openWindow();
  await library.resume();
  expect(library.state.rows.map(({ materialId }) => materialId)).toEqual(['m_2', 'm_1']);
  expect([live.asked('/_alive/client/upload_file').length, disk.size]).toEqual([1, 0]);
});

test.each([
  [file('notes.txt'), '仅支持PDF/PPT/PPTX/DOC/DOCX格式'],
  [file('film.mp4'), '仅支持PDF/PPT/PPTX/DOC/DOCX格式'],
  [file('big.pdf', 200 * MEGABYTE), '文件超过200M，请重新上传'],
  [file('empty.pdf', 0), '文件没有内容'],
])('what the library doesn’t take is refused: %o', async (given, reason) => {
  await library.upload(given);
  // A refusal comes before a row is made, so the list stays empty. Exactly 200 MB is already too
  // much.
  expect([rows(), failures]).toEqual([[], [reason]]);
});
