// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useAuthModule,
  useBoardModule,
  usePersonalInfoModule,
  useRootStore,
  useStatusBarModule,
} from '@classroom/store';
import { FileStates, isFilmPlayable, rowOfListed, type ListedFile } from '@foundation/courseware';
import { isConfirmed, toast } from '@foundation/ui';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { CoursewareService } from '../../services/courseware/courseware-service';
import { openClass, OWN_ID } from '../../testing/open-class';
import { BoardPictures } from './board-pictures';
import { phoneUploadAddress } from './phone-upload';
import { useCourseware } from './use-courseware';
import { useDriveFiles } from './use-drive-files';

// Calls of `vi.mock` are moved above the imports, so the modules under test already get these
// versions. The user agrees to every question unless a test says otherwise.
vi.mock('@foundation/ui', async (load) => ({
  ...(await load<object>()),
  isConfirmed: vi.fn(async () => true),
  toast: { error: vi.fn(), info: vi.fn(() => ({})), success: vi.fn() },
}));

// The test environment can't play films, so their check is answered here, while `rowOfListed` and
// the states stay real.
vi.mock('@foundation/courseware', async (load) => ({
  ...(await load<object>()),
  isFilmPlayable: vi.fn(async () => true),
}));

/** Takes files and elements at once, unless it is `mute`. */
class Board extends TinyEventEmitter<Record<string, unknown[]>> {
  /**
   * `BoardPictures` follows a finished board right in its constructor; otherwise it would wait for
   * `boardInitFinished`.
   */
  initFinished = true;
  mute = false;
  shown = '#DEFAULT';
  page = 'first';
  files: { fid: string; downloadURL: string }[] = [];
  elements: { elementId: string; url: string; page: string }[] = [];
  /**
   * Separate from the emitter that the class itself is: handlers registered through `board.on`
   * hear `board.events.emit`, those of the service hear `board.emit`.
   */
  events = new TinyEventEmitter<Record<string, unknown[]>>();
  board = {
    getCurrentBoard: () => this.page,
    getCurrentFile: () => this.shown,
    getFileInfoList: () => this.files,
    // Without an argument it lists the page shown at the time of the call, so elements of "first"
    // vanish from the list once the page is "second".
    getElementList: (shown = this.page) => this.elements.filter(({ page }) => page === shown),
    on: (name: string, handler: () => void) => this.events.on(name, handler),
    off: () => {},
    removeElement: (id: string) =>
      (this.elements = this.elements.filter(({ elementId }) => elementId !== id)),
  };
  switchFile = (fid: string) => void (this.shown = fid);
  deleteFile = (fid: string) => void (this.files = this.files.filter((file) => file.fid !== fid));
  addVideoFile = (downloadURL: string) => this.addFile(downloadURL);
  addCourseWare = vi.fn(({ url }: { url: string }) => this.addFile(url));
  addImage = vi.fn((image: string | File) => void this.addElement(String(image)));
  addMusic = (url: string) => this.addElement(url);

  private addFile(downloadURL: string): void {
    if (this.mute) return;
    this.files.push({ fid: downloadURL, downloadURL });
    this.shown = downloadURL;
  }
  /**
   * The id follows from the address, so the same address twice gives the same id. It is returned
   * even by a mute board, where no element with it exists.
   */
  private addElement(url: string): string {
    const elementId = `e${url}`;
    if (!this.mute) this.elements.push({ elementId, url, page: this.page });
    return elementId;
  }
}

/**
 * The fields of a test come last and win over the defaults, as `page_count: 0` does for a document
 * without pages.
 */
const file = (file_name: string, fields: Partial<ListedFile> = {}) => {
  const file_url = `http://files/${file_name}`;
  const pages = { page_count: 3, resolution: '1280x720', result_url: '' };
  const listed = { id: file_name, file_name, file_url, file_size: 1, state: 0, deal_state: 2, ...pages };
  return rowOfListed({ ...listed, task_id: '', ...fields }, true);
};

/**
 * The last test finds the app, lesson and room ids again in the address for the phone.
 */
const lesson = { id: '1001', app_id: 'shop', class_id: '501', room_id: '901001' };
const createStorage = vi.fn();

/**
 * Each call gets a new board, because the default is evaluated anew. The room starts with lesson
 * state 1; tests for the time before or after class set 0 or 2 themselves.
 */
function openRoom(quorvoBoard = new Board()) {
  // The courseware service is the real one; just its lesson data and storage are replaced, so
  // uploads run through its own code up to `putObject`.
  const lessonData = { getLessonData: () => ({ appId: 'shop', lessonId: '1001', classId: '501' }) };
  return openClass({
    lessonState: 1,
    services: {
      quorvoBoard,
      quorvoCourseWare: new CoursewareService(lessonData as never, { createStorage }),
      ToolService: { checkToolAuthWithoutRole: async () => ({}), addTool: async () => ({}) },
    },
    answers: {
      'class.get_cos_token': () => ({ credentials: {}, expiredTime: 1e12 }),
      'user.courseware_list': () => ({ list: [], total: 0 }),
      'user.get_material_summary': () => ({ available_capacity: 100, use_capacity: 0, own_capacity: 100 }),
    },
    shell: { settings: { bigClass: JSON.stringify(lesson), user_is_bindPhone: true } },
  });
}

let room: ReturnType<typeof openRoom>;
let board: Board;

beforeEach(() => {
  vi.useFakeTimers();
  // Empties the recorded calls but keeps the answers. The upload tests therefore each give
  // `createStorage` the storage they need.
  vi.clearAllMocks();
  room = openRoom();
  board = room.services.quorvoBoard;
  // Without this right `BoardPictures` would refuse every picture before looking at its size.
  useAuthModule().commit('setOwnBoardAuth', true);
});
afterEach(() => vi.useRealTimers());

// The expected id is the address that the board was given: for the document that of its pages, not
// of the pdf, and for the video the file's own with http turned into https.
test.each([
  ['a.pdf', { result_url: 'http://pages/a/' }, 'http://pages/a/'],
  ['a.mp4', {}, 'https://files/a.mp4'],
])('%s becomes a file of the board, and is shown again instead of added twice', async (name, fields, fid) => {
  const courseware = room.enter(() => useCourseware(() => {}));
  const row = file(name, fields);
  await courseware.switchFile(row);
  // Back to the whiteboard, so that the second switch has something to do. One file at the end
  // shows that it was found among the board's files.
  board.shown = '#DEFAULT';
  await courseware.switchFile(row);
  expect([board.shown, board.files.length]).toEqual([fid, 1]);
  // The fake changes its file without reporting it, so the event has to be sent by hand before
  // `isShown` is asked.
  board.emit('fileChanged');
  expect(courseware.isShown(row)).toBe(true);
  expect([vi.mocked(toast.error).mock.calls, courseware.openedKey.value]).toEqual([[], '']);
});

test('who deletes a file that is open in the class is told so', async () => {
  const courseware = room.enter(() => useCourseware(() => {}));
  const row = file('a.pdf', { result_url: 'http://pages/a/' });
  expect(courseware.deletionQuestion(row)).toBe('确定删除所选文件吗？');
  await courseware.switchFile(row);
  // The file is no longer shown but still belongs to the board, and that is enough for the other
  // question.
  board.shown = '#DEFAULT';
  board.events.emit('fileChanged');
  expect(courseware.deletionQuestion(row)).toContain('已在本课堂打开');
});

test('before class the others learn who plays the music, which takes the place of the last one', async () => {
  useRootStore().commit('setLessonState', 0);
  const courseware = room.enter(() => useCourseware(() => {}));
  await courseware.switchFile(file('One.mp3'));
  await courseware.switchFile(file('二 & 三.v2.mp3'));
  const [music, ...others] = board.elements;
  expect(others).toEqual([]);
  // Unless encoded, the "&" would end the parameter early and leave "二 ". The name also loses all
  // from its first dot: "二 & 三.v2.mp3" becomes "二 & 三".
  expect(new URL(music!.url).searchParams.get('quorvoName')).toBe('二 & 三');
  expect(useBoardModule().getMusicName).toBe('二 & 三');
  const data = { userId: OWN_ID, courseWareType: 7 };
  expect(room.messages.sent.at(-1)).toEqual({ type: Kinds.COURSEWARE_BEFORE_CLASS_MSG, data });
});

// The limit is 500 * 1024 = 512,000 KB and still belongs to the files played without a question.
// One KB more asks, and a no leads to sharing the screen instead.
test.each([
  [512_000, true, 1, 0],
  [512_001, true, 1, 0],
  [512_001, false, 0, 1],
])('a video of %i KB, played anyway: %s', async (file_size, isPlayed, files, shares) => {
  vi.mocked(isConfirmed).mockResolvedValueOnce(isPlayed);
  const shared = vi.fn();
  room.services.quorvoCourseWare.on('useShareScreen', shared);
  await room.enter(() => useCourseware(() => {})).switchFile(file('a.mp4', { file_size }));
  expect([board.files.length, shared.mock.calls.length]).toEqual([files, shares]);
  expect(isConfirmed).toHaveBeenCalledTimes(file_size > 512_000 ? 1 : 0);
  // The row at the limit asks nothing and leaves its one-time answer unused. A reset drops it but
  // takes the default along, so that is set again.
  vi.mocked(isConfirmed).mockReset().mockResolvedValue(true);
});

test('a stored video that would stay black is not put on the board', async () => {
  vi.mocked(isFilmPlayable).mockResolvedValueOnce(false);
  await room.enter(() => useCourseware(() => {})).switchFile(file('a.mp4'));
  expect(board.files).toEqual([]);
  expect(toast.error).toHaveBeenLastCalledWith('视频画面无法播放，请转换为 H.264 编码的 mp4');
});

test('a board that stays silent frees the files after 15 s; a document without pages is not given to it', async () => {
  const courseware = room.enter(() => useCourseware(() => {}));
  board.mute = true;
  // Not awaited, since it ends only when the time is up; the second file has to come while this
  // one is still being opened.
  const opening = courseware.switchFile(file('a.jpg'));
  await vi.advanceTimersByTimeAsync(14_000);
  await courseware.switchFile(file('b.jpg'));
  expect(board.addImage).toHaveBeenCalledOnce();
  // Completes the 15 s after the 14 s above. The single call of `addImage` shows that "b.jpg" was
  // turned away meanwhile and not queued.
  await vi.advanceTimersByTimeAsync(1000);
  await opening;
  expect(courseware.openedKey.value).toBe('');
  expect(toast.error).toHaveBeenLastCalledWith('课件打开失败，请重试');

  await courseware.switchFile(file('a.pdf', { page_count: 0 }));
  expect(toast.error).toHaveBeenLastCalledWith('缺少必要参数:pages');
  expect(board.addCourseWare).not.toHaveBeenCalled();
});

async function openDrive() {
  const drive = room.enter(() =>
    useDriveFiles(
      () => true,
      useCourseware(() => {}),
      () => {},
    ),
  );
  // Lets the answers to the drive's first requests arrive before a test touches it. Afterwards
  // real time runs, so uploads are awaited with `vi.waitFor`.
  await vi.advanceTimersByTimeAsync(0);
  vi.useRealTimers();
  return drive;
}

test('a file that finds no room in the drive does not keep the others from it', async () => {
  createStorage.mockResolvedValue({ putObject: vi.fn() });
  const drive = await openDrive();
  // The size is only claimed, to save creating 101 MiB. It is one more than the 100 that the
  // answered summary leaves free.
  const large = Object.defineProperty(new File([], 'a.mp3'), 'size', { value: 101 * 1024 ** 2 });
  await drive.upload([large, new File(['x'], 'b.mp3')]);
  expect(drive.rows.value.map(({ fileName }) => fileName)).toEqual(['b.mp3']);
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('我的文件盘最多存储20GB文件 (a.mp3)');
});

test('an upload that outlasts the class still reaches the drive', async () => {
  // Never answers by itself, which keeps the upload open until the test calls the callback below.
  const putObject = vi.fn();
  createStorage.mockResolvedValue({ putObject });
  const drive = await openDrive();
  await drive.upload([new File(['x'], 'a.pdf')]);
  await vi.waitFor(() => expect(putObject).toHaveBeenCalledOnce());
  drive.leave();
  // The second argument is the storage's callback, with an error first and then the result. It is
  // called after `leave`, so the request that follows must outlive the view.
  putObject.mock.lastCall![1](null, { Location: 'http://files/a.pdf' });
  await vi.waitFor(() => expect(room.asked('user.upload_courseware')).toHaveLength(1));
});

test('an uploaded picture that cannot be opened has failed within 15 s, and can be tried again', async () => {
  // The storage answers at once, so what remains to fail is the opening of the picture.
  const putObject = vi.fn((_options, answer) => answer(null, { Location: 'http://files/1.png' }));
  createStorage.mockResolvedValue({ putObject });
  const drive = await openDrive();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await drive.upload([new File(['x'], 'a.png')]);
  // The retry at the end of the first round is what brings `putObject` to its second call, and the
  // second round proves that the time limit applies anew.
  for (const count of [1, 2]) {
    await vi.waitFor(() => expect(putObject).toHaveBeenCalledTimes(count));
    await vi.advanceTimersByTimeAsync(15_000);
    expect(drive.rows.value.map(({ state }) => state)).toEqual([FileStates.UPLOAD_FAILED]);
    drive.retry(drive.rows.value[0]!);
  }
  expect(room.asked('user.upload_courseware')).toEqual([]);
});

/**
 * An own property hides the size of the empty file, so the limit of 10 * 1024 * 1024 = 10,485,760
 * bytes can be tested to the byte.
 */
const picture = (size: number) => Object.defineProperty(new File([], 'a.png'), 'size', { value: size });

test.each([
  ['of 10 MiB is added', 10_485_760, () => {}, undefined],
  ['with a byte more is not', 10_485_761, () => {}, '图片大小不能超过10M'],
  ['after class', 1, () => useRootStore().commit('setLessonState', 2), '课程已结束，无法上传图片'],
  [
    'without the right',
    1,
    () => useAuthModule().commit('setOwnBoardAuth', false),
    '讲师未授权，无法上传图片',
  ],
  [
    'beside a video',
    1,
    () => useAuthModule().commit('setAuthObj', { type: 11, status: true }),
    '当前正在播放视频，无法上传图片',
  ],
])('a picture %s', (_name, size, prepare, refusal) => {
  prepare();
  // Built directly instead of through `useBoardPictures`, whose single instance would carry its
  // state from one test to the next.
  new BoardPictures(room.root).addFile(picture(size), 'picture');
  expect(board.addImage).toHaveBeenCalledTimes(refusal ? 0 : 1);
  const said = [...vi.mocked(toast.error).mock.calls, ...vi.mocked(toast.info).mock.calls];
  expect(said).toEqual(refusal ? [[refusal]] : []);
});

test('pictures of the phone reach the board in their order, and are forgotten without the right', async () => {
  const pictures = new BoardPictures(room.root);
  const send = (address: string) => room.services.quorvoTim.emit('get-scan-picture', address);
  // The middle address doesn't begin with http or https and never enters the queue.
  ['http://files/1.png', 'javascript:alert(1)', 'http://files/2.png'].forEach(send);
  await pictures.addReceived();
  expect(board.elements.map(({ url }) => url)).toEqual(['http://files/1.png', 'http://files/2.png']);

  // A file that the board doesn't take can be tried again.
  board.mute = true;
  send('http://files/3.png');
  // The queue is emptied at once and the picture put back only after the wait, so the check has to
  // come after `adding`.
  const adding = pictures.addReceived();
  await vi.advanceTimersByTimeAsync(15_000);
  await adding;
  expect(pictures.received).toEqual(['http://files/3.png']);
  // The first round takes the right away while offline, which counts as a break and keeps the
  // picture; the second brings both back. Only the loss while online, further below, clears the
  // queue.
  for (const isOnline of [false, true]) {
    useStatusBarModule().commit('setOnline', isOnline);
    useAuthModule().commit('setOwnBoardAuth', isOnline);
    await vi.advanceTimersByTimeAsync(0);
  }
  expect(pictures.received).toEqual(['http://files/3.png']);
  useAuthModule().commit('setOwnBoardAuth', false);
  await vi.advanceTimersByTimeAsync(0);
  expect(pictures.received).toEqual([]);
});

test('a picture that is there only after the page was turned has been added', async () => {
  const pictures = new BoardPictures(room.root);
  board.mute = true;
  room.services.quorvoTim.emit('get-scan-picture', 'http://files/1.png');
  // Runs up to its wait at once, so the pictures on "first" have been counted as 0 before the page
  // is turned.
  const adding = pictures.addReceived();
  board.page = 'second';
  // Lands on the page where it was begun. The count there rises from 0 to 1, although a look at
  // the page now shown would find nothing.
  board.elements.push({ elementId: 'e', url: 'http://files/1.png', page: 'first' });
  board.events.emit('TEB_ADDELEMENT');
  await vi.advanceTimersByTimeAsync(15_000);
  await adding;
  expect([pictures.received, vi.mocked(toast.error).mock.calls]).toEqual([[], []]);
});

test('the phone learns whose board the pictures are for, and nobody the signature', async () => {
  usePersonalInfoModule().commit('setUserInfo', { real_user_id: 'u_t1' });
  const { search } = new URL(await phoneUploadAddress('1700000000.abc'));
  // Of the word given in, the part before the dot comes back unchanged, while 64 hex digits take
  // the place of "abc".
  expect(search).toMatch(
    /^\?appId=shop&lessonId=1001&groupId=901001&userId=u_t1&role=0&word=1700000000\.[\da-f]{64}&language=zh$/,
  );
});
