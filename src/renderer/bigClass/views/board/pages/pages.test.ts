// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useBoardModule, useScreenShareModule } from '@classroom/store';
import { FailureCodes, HttpFailure } from '@foundation/http/http-failure';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { openClass } from '../../../testing/open-class';
import { usePageList } from './use-page-list';
import { usePageSync } from './use-page-sync';
import { usePageTurns } from './use-page-turns';

const FILE = 'slides';
/**
 * Steps of each page: the second page has three, 0 to 2, the others just one.
 */
const STEPS = [1, 3, 1, 1];

/** A board with one file of slides. `shared` holds what the others get to see. */
function createBoard(page: number) {
  const state = { page, step: 0, isShared: true };
  const shared: string[] = [];
  const service = new TinyEventEmitter() as TinyEventEmitter & Record<string, unknown>;
  const events = new TinyEventEmitter();
  const pages = STEPS.map((_steps, index) => `${index + 1}#${FILE}`);

  // The place changes at once, and is noted in `shared` only while sharing is on. The report
  // follows in a microtask: `gotoBoard` for another page, `stepChanged` for the same one. So
  // callers have to cope with an answer that comes after their call.
  function go(index: number, step = 0): void {
    const isOther = index !== state.page;
    Object.assign(state, { page: index, step });
    if (state.isShared) shared.push(`${index}.${step}`);
    queueMicrotask(() =>
      service.emit(isOther ? 'gotoBoard' : 'stepChanged', ...(isOther ? [pages[index], FILE] : [])),
    );
  }
  // Nothing here stops at the first or last page, so a turn too far would show up in `state`.
  const board = {
    on: (name: string, handler: () => void) => events.on(name, handler),
    off: () => {},
    getThumbnailImages: () => pages.map((id) => `${id}.jpg`),
    getFileBoardList: () => pages,
    gotoBoard: (id: string) => go(pages.indexOf(id)),
    prevBoard: () => go(state.page - 1),
    nextBoard: () => go(state.page + 1),
    prevStep: () => go(state.page, state.step - 1),
    nextStep: () => go(state.page, state.step + 1),
    setDataSyncEnable: (isShared: boolean) => (state.isShared = isShared),
  };
  Object.assign(service, {
    board,
    initFinished: true,
    getCurrentFile: () => FILE,
    getFileInfo: () => ({
      title: 'Slides.pptx',
      currentPageIndex: state.page,
      currentPageStep: state.step,
      slideStepData: STEPS,
      boardInfoList: [],
    }),
    toggleSelfSwitchBoard: () => {},
    chooseFile: (index: number) => go(index),
  });
  return { service, state, shared, joined: () => events.emit('TEB_HISTROYDATA_SYNCCOMPLETED') };
}

/**
 * A timer runs after the microtasks that are waiting, so the board's reports have been heard by
 * then. It needs the real clock.
 */
const settle = () => new Promise((done) => setTimeout(done));

/** `others` sends a message of the room to this member; `sent` is what he has told them. */
function enterPages(role: 0 | 1, { page = 0, pageInfo = {} } = {}) {
  const { service, ...board } = createBoard(page);
  // Answers with the very object that the test passed in; changing that object later changes the
  // next answer.
  const courseManage = {
    getBoardPageInfo: async () => ({ page_info: pageInfo }),
    updateBoardPage: vi.fn(async () => {}),
    updateBoardMaxPage: vi.fn(async () => {}),
    updateBoardSyncStatus: vi.fn(async () => {}),
  };
  const { services, messages, enter } = openClass({ role, services: { quorvoBoard: service, courseManage } });
  const view = enter(() => {
    const list = usePageList();
    const { syncingBoard } = usePageSync(list);
    return { list, ...usePageTurns(list, () => syncingBoard.value) };
  });
  // Sent once the view is there, because an emitter does not repeat an event for those who listen
  // later.
  service.emit('fileChanged', { fid: FILE });
  // Without a `fileId` the message is taken to be about the open file.
  const others = (boardSyncStatus: boolean, maxPage: number, fileId?: string) =>
    messages.receive(Kinds.BOARD_SYNC_MSG, { boardSyncStatus, maxPage, fileId });
  const sent = () => messages.sent.map(({ data }) => data);
  return { ...board, view, sent, others, courseManage: services.courseManage };
}

test('slides build up before the page turns, and the class is told how far it has come', async () => {
  const { view, state, sent } = enterPages(0);
  const places: string[] = [];
  for (let press = 0; press < 4; press++) {
    view.step(1);
    // Before the board has answered a further press counts for nothing.
    view.step(1);
    // Lets the board answer; until then the next press would be ignored like the second one above.
    await settle();
    places.push(`${state.page}.${state.step}`);
  }
  // Page 0 has one step, so the first press turns the page. The next two use up the steps of page
  // 1, and the fourth turns again.
  expect(places).toEqual(['1.0', '1.1', '1.2', '2.0']);
  // Four presses, two messages: only a page that the class has not reached before is told, not a
  // step.
  expect(sent()).toEqual([1, 2].map((maxPage) => ({ boardSyncStatus: true, maxPage, fileId: FILE })));
});

test('arrow keys turn the page, also after a click on a button or in an opened tool, but not in a text or behind a shared screen', async () => {
  // The tabindex lets a section take the focus at all.
  const tool = '<section class="tool-window" tabindex="-1"></section>';
  document.body.innerHTML = `<div id="live-body"><button></button><input />${tool}</div>`;
  const { state } = enterPages(0, { page: 1 });
  const places: string[] = [];
  for (const [name, key, shared] of [
    ['input', 'ArrowRight', ''],
    ['button', 'ArrowRight', ''],
    ['section', 'ArrowRight', ''],
    ['button', 'ArrowLeft', 'single'],
  ] as const) {
    useScreenShareModule().commit('setScreenSharingType', shared);
    document.querySelector<HTMLElement>(name)!.focus();
    window.dispatchEvent(new KeyboardEvent('keydown', { key }));
    await settle();
    places.push(`${state.page}.${state.step}`);
  }
  // The input keeps its arrow key, so the place stays at 1.0. Button and section build up to 1.1
  // and 1.2, and the shared screen holds back the last key.
  expect(places).toEqual(['1.0', '1.1', '1.2', '1.2']);
});

test('a student turns pages alone, as far as the teacher has been, once he may', async () => {
  const { view, state, shared, sent, others, courseManage } = enterPages(1, { page: 2 });
  // Pages still follow the teacher here, so the student's press does nothing.
  view.step(-1);
  expect(state.page).toBe(2);

  others(false, 2);
  // The page where the student stands is stored as soon as the pages are free, before any turn.
  expect(courseManage.updateBoardPage).toHaveBeenLastCalledWith(FILE, 2, false);
  view.step(1);
  // Page 2 is as far as the teacher has been, so neither a step nor a direct jump gets to page 3.
  view.goToPage(3);
  expect(state.page).toBe(2);
  view.step(-1);
  await settle();
  // Sharing is on again after the turn, though the turn itself was kept from the others: `shared`
  // is still empty at the end.
  expect(state).toEqual({ page: 1, step: 0, isShared: true });
  expect(courseManage.updateBoardPage).toHaveBeenLastCalledWith(FILE, 1, false);

  // From here on the student follows again; his press is ignored and he stays on page 1 until the
  // teacher turns.
  others(true, 2);
  await settle();
  view.step(-1);
  expect([state.page, shared, sent()]).toEqual([1, [], []]);
});

test.each([
  { page: 0, way: ['1.0', '0.0'] },
  { page: 1, way: ['0.0', '1.0', '1.1'] },
  { page: 3, way: ['2.0', '3.0'] },
])('students come back to page $page of the teacher', async ({ page, way }) => {
  // To bring the students along, the teacher's board goes to a neighbouring page and back, then up
  // to the step where it stood. Page 0 has no page before it, so its way leads over page 1.
  const { view, state, shared, sent } = enterPages(0, { page });
  await view.toggleIndependentPage();
  await settle();
  expect(view.hasOwnPage.value).toBe(true);
  // Puts the teacher on step 1 of that page, so the way back has to end with 1.1 and not with 1.0.
  if (page === 1) {
    view.step(1);
    await settle();
  }
  // While the pages are free, the teacher's own turns are not shared either.
  expect(shared).toEqual([]);
  await view.toggleIndependentPage();
  // The way takes several answers of the board, more than a single `settle` is sure to cover.
  await vi.waitFor(() => expect(shared).toEqual(way));
  await settle();
  expect(state.page).toBe(page);
  // The way there shows the class nothing new.
  expect(sent()).toEqual(
    [false, true].map((boardSyncStatus) => ({ boardSyncStatus, maxPage: page, fileId: FILE })),
  );
});

test('who comes back finds the own page, and takes nobody along', async () => {
  // 0 in `is_sync_wb` means that the pages are free, and `u_page_no` is the page to return to.
  const pageInfo = { [FILE]: { max_page_no: 3, is_sync_wb: 0, u_page_no: 1 } };
  const { view, state, shared, joined } = enterPages(1, { page: 3, pageInfo });
  joined();
  await settle();
  // The board stood on page 3 and goes back to 1 without sharing it; otherwise the whole class
  // would be moved.
  expect([state.page, view.list.currentIndex, shared]).toEqual([1, 1, []]);
  expect(useBoardModule().getBoardSyncInfo[FILE]).toEqual({
    boardMaxPage: 3,
    boardSyncStatus: false,
    boardPage: 1,
  });
});

test('who hears nothing of the pages when he comes back asks again', async () => {
  vi.useFakeTimers();
  const { view, courseManage, joined } = enterPages(0);
  const answer = { page_info: { [FILE]: { max_page_no: 3, is_sync_wb: 0, u_page_no: 1 } } };
  // The first question fails without an answer and the second succeeds; the 5000 ms below leave
  // time for the repeat.
  vi.spyOn(courseManage, 'getBoardPageInfo')
    .mockRejectedValueOnce(new HttpFailure({ url: '', msg: '', code: FailureCodes.NO_ANSWER }))
    .mockResolvedValue(answer);
  joined();
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  // Only the second answer says that the pages are free, so this proves that it was asked for.
  expect(view.hasOwnPage.value).toBe(true);
});

test('who was cut off while the teacher gave the pages free may turn them, and stays where he is', async () => {
  const known = { max_page_no: 3, is_sync_wb: 1, u_page_no: 0 };
  const { view, state, joined } = enterPages(1, { page: 3, pageInfo: { [FILE]: known } });
  joined();
  await settle();
  expect(view.hasOwnPage.value).toBe(false);

  // Changes the server's next answer, as if the teacher had freed the pages during the break.
  known.is_sync_wb = 0;
  joined();
  await settle();
  // The stored page 0 is not used here: until the break he followed the teacher, so he stays on
  // page 3.
  expect([view.hasOwnPage.value, state.page]).toEqual([true, 3]);
});

test('whoever enters later turns pages as the others do, though the first request was lost', async () => {
  vi.useFakeTimers();
  const { view, courseManage } = enterPages(0);
  courseManage.updateBoardSyncStatus.mockRejectedValueOnce(new Error('No answer'));
  // Not awaited, because the fake clock moves only in the next line and a pause before the repeat
  // would never end.
  void view.toggleIndependentPage();
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  // The repeat carries the same values as the lost request, so whoever enters later is told the
  // same.
  expect(courseManage.updateBoardSyncStatus.mock.calls).toEqual([
    [FILE, false, 0],
    [FILE, false, 0],
  ]);
});

test('a message that comes late is about the file that it was sent for', async () => {
  const { view, others, courseManage } = enterPages(0);
  // The message names another file, so the open one keeps its state.
  others(false, 2, 'other');
  expect(view.hasOwnPage.value).toBe(false);
  const told = view.toggleIndependentPage();
  // The file changes while the switch is still under way; the request must keep the file that it
  // began with.
  view.list.fileId = 'other';
  await told;
  expect(courseManage.updateBoardSyncStatus).toHaveBeenCalledExactlyOnceWith(FILE, false, 0);
});
