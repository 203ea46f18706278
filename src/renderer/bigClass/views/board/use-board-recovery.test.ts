// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { useRootStore } from '@classroom/store';
import { LessonStates } from '@foundation/constants';
import { HttpFailure } from '@foundation/http';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { openClass } from '../../testing/open-class';
import { useBoardRecovery } from './use-board-recovery';

const [LOADS, LOADED, FAILED, TIMED_OUT] = [1, 2, 4, 5];
/**
 * The same number as `LOADED`, but it travels with `videoStatusChanged`, so the two must not be
 * exchanged.
 */
const FILM_LOADS = 2;

/**
 * The board always names `pdf` as its current file, and `tell` reports on that file. `refresh`
 * merely counts its calls: whatever a refresh would bring about, a test has to emit itself.
 */
function enter() {
  const refresh = vi.fn();
  const board = Object.assign(new TinyEventEmitter(), { off: () => {}, refresh });
  const getCurrentFile = () => 'pdf';
  const quorvoBoard = Object.assign(new TinyEventEmitter(), { initFinished: true, board, getCurrentFile });
  const recovery = openClass({ services: { quorvoBoard } }).enter(() => useBoardRecovery(ref(null)));
  const tell = (status: number) => board.emit('TEB_IMAGE_STATUS_CHANGED', status, { fid: 'pdf' });
  return { quorvoBoard, refresh, tell, ...recovery };
}

const [TO_COME, RUNS] = [LessonStates.BEFORE_CLASS, LessonStates.IN_CLASS];
const REFUSED = new HttpFailure({ url: '', msg: '', code: 403 });
// `shown` is the state the room starts with, `next` what the server answers when asked again. The
// same answer, a class still to come, ends a running class but leads on from the interactive
// stage.
test.each([
  { shown: RUNS, next: TO_COME, leads: 'to the end' },
  { shown: RUNS, next: REFUSED, leads: 'to the end' },
  { shown: RUNS, next: RUNS, leads: 'to the next class' },
  { shown: LessonStates.INTERACTIVE_STAGE, next: TO_COME, leads: 'to the next class' },
])('a board of the class before leads $leads: %#', async ({ shown, next, leads }) => {
  const [reopenClass, onOver] = [vi.fn(), vi.fn()];
  const reloadEntryInfo = async () => {
    // A number is answered as the lesson's state; the other kind of `next` is the failure itself.
    if (typeof next !== 'number') throw next;
    return { self: { lesson_state: next, class_no: 1 } };
  };
  const services = { courseManage: { reopenClass }, user: { reloadEntryInfo } };
  const room = openClass({ services, lessonState: shown });
  room.services.quorvoTim.on('class-class-over', () => {
    onOver();
    // The event also moves the store on, so whatever runs after it finds the class over.
    useRootStore().commit('setLessonState', LessonStates.AFTER_CLASS);
  });
  room.enter(() => useBoardRecovery(ref(null)));
  room.services.emit('boardInitError', 410, 'This class is over');
  // The answer comes asynchronously, so this waits for either outcome; the counts below then show
  // that the other one did not happen as well.
  await vi.waitFor(() => expect([reopenClass, onOver].some((one) => one.mock.calls.length > 0)).toBe(true));
  expect([onOver.mock.calls.length, reopenClass.mock.calls.length]).toEqual(
    leads === 'to the end' ? [1, 0] : [0, 1],
  );
});

test('courseware that fails is loaded again three times, then the user decides, until it is there', () => {
  const { quorvoBoard, refresh, tell, failureStatus, refreshManually } = enter();
  quorvoBoard.emit('fileChanged', { fid: 'pdf' });
  // Three failures each lead to a refresh; the fourth leaves the choice to the user, which is
  // status 2.
  for (let count = 0; count < 4; count++) tell(FAILED);
  // The last event of a refresh, with the same file.
  quorvoBoard.emit('fileChanged', { fid: 'pdf' });
  // The repeated `fileChanged` names the same file, so it must neither clear the status nor grant
  // new attempts.
  expect([refresh.mock.calls.length, failureStatus.value]).toEqual([3, 2]);

  refreshManually();
  expect([refresh.mock.calls.length, failureStatus.value]).toEqual([4, 0]);
  for (let count = 0; count < 4; count++) tell(FAILED);
  expect(failureStatus.value).toBe(2);
  window.dispatchEvent(new Event('online'));
  // Four refreshes up to the manual one, then three more by the time the network is back.
  expect([refresh.mock.calls.length, failureStatus.value]).toEqual([7, 0]);
  for (let count = 0; count < 4; count++) tell(FAILED);
  tell(LOADED);
  expect(failureStatus.value).toBe(0);
});

test('who waits for a page sees it, and after its time-out can press for it while it is loaded again', () => {
  const { quorvoBoard, refresh, tell, failureStatus, isPageLoading } = enter();
  tell(LOADS);
  expect(isPageLoading.value).toBe(true);
  tell(TIMED_OUT);
  tell(LOADS);
  // The time-out has led to one refresh. Its new `LOADS` must not take the status back from 2, or
  // the user could no longer press for the page.
  expect([refresh.mock.calls.length, failureStatus.value]).toEqual([1, 2]);
  tell(LOADED);
  expect([isPageLoading.value, failureStatus.value]).toEqual([false, 0]);

  // A blank board tells nothing of itself.
  tell(LOADS);
  // No `LOADED` will follow for a blank board, so the turn itself has to end the waiting.
  quorvoBoard.emit('gotoBoard', '#DEFAULT', '#DEFAULT');
  expect(isPageLoading.value).toBe(false);
});

test('a film that was shown during a break covers nothing; one on show does until it is there', () => {
  const { quorvoBoard, failureStatus } = enter();
  // The film goes first, while nothing is covered yet: its status names a file other than the
  // `pdf` on show, so 0 stays. The second status names the shown file and gives 1.
  const covers = ['film', 'pdf'].map((fileId) => {
    // For each missed change the file on show now is reported.
    quorvoBoard.emit('fileChanged', { fid: 'pdf' });
    quorvoBoard.emit('videoStatusChanged', { fileId, status: FILM_LOADS });
    return failureStatus.value;
  });
  expect(covers).toEqual([0, 1]);
});
