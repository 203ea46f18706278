// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toast } from '@foundation/ui';
import { refusal, startEntrance, TEACHER } from '../testing/entrance';
import { useCourseHome } from './use-course-home';
import { useLogUpload } from './use-log-upload';
import { useNewLesson } from './use-new-lesson';

/**
 * The answers given to startEntrance and the requests counted by asked share these keys: a path
 * for lives, a method name for lessons.
 */
const LIVES = '/_live_client_sever/_live_client/get_alive_lists';
const LESSONS = 'lesson.user.list';

// The chosen tab is kept in localStorage, so one left by an earlier test would decide the first
// tab of the next.
beforeEach(() => localStorage.clear());
afterEach(() => void vi.unstubAllGlobals());

// The last two columns are the expected tab and the number of list requests. Two lives settle the
// choice after one request; no lives make it ask for lessons too, and if both are empty it falls
// back to 0. A stored '1' wins without a request, even though only the lives hold something.
test.each([
  ['lives', null, { lives: 2, lessons: 5 }, 0, 1],
  ['lessons', null, { lives: 0, lessons: 5 }, 1, 2],
  ['nothing', null, { lives: 0, lessons: 0 }, 0, 2],
  ['a chosen tab', '1', { lives: 2, lessons: 0 }, 1, 0],
])('with %s the first tab is the right one', async (_name, stored, totals, tab, requests) => {
  if (stored) localStorage.setItem('sideBarActiveIndex', stored);
  const { enter, asked } = startEntrance({
    [LIVES]: () => ({ total: totals.lives }),
    [LESSONS]: () => ({ total: totals.lessons }),
  });
  const { sidebarIndex } = enter(useCourseHome);
  await vi.waitFor(() => expect(sidebarIndex.value).toBe(tab));
  expect([...asked(LIVES), ...asked(LESSONS)]).toHaveLength(requests);
});

// The row with '0' matters because Boolean('0') is true: the texts have to become numbers before
// useNewLesson converts them.
test.each([
  ['nothing', null, false],
  ['numbers as texts', { check_push: '0', has_new_lesson: '0' }, false],
  ['that there are some', { check_push: 1, has_new_lesson: 1 }, true],
])('a server that answers %s about new lessons and lives is asked once', async (_what, answer, isNew) => {
  vi.useFakeTimers();
  const badges = ['/_alive/client/check_push', 'user.has_new_lesson'];
  const { enter, asked, store } = startEntrance(
    Object.fromEntries(badges.map((name) => [name, () => answer])),
  );
  const { checkHasNewLessonPub, checkHasNewLessonBig } = enter(useNewLesson);
  await Promise.all([checkHasNewLessonPub(), checkHasNewLessonBig()]);
  // useLoad tries again after a failure, so a minute passes here to show that even an answer of
  // null does not count as one.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(badges.map((name) => asked(name).length)).toEqual([1, 1]);
  expect([store.hasNewLessonPub, store.hasNewLesson]).toEqual([isNew, isNew]);
  // afterEach restores only the globals, and the later tests wait in real time.
  vi.useRealTimers();
});

test('an update wished for in a live opens its view once, and a home that has gone answers nothing', () => {
  const { enter, shell, store } = startEntrance({}, { updateEvent: true });
  const { leave } = enter(useCourseHome);
  shell.receive('reload');
  expect(store.isShowUpdateWindow).toBe(true);
  store.changeisShowUpdateWindow(false);
  // The first reload has reset updateEvent, so a second one must not open the view that the user
  // has closed.
  shell.receive('reload');
  expect(store.isShowUpdateWindow).toBe(false);
  leave();
  // The flag is set again so that only the removed listener can explain why the view stays closed.
  shell.settings.updateEvent = true;
  shell.receive('reload');
  expect(store.isShowUpdateWindow).toBe(false);
});

test('who is sent out of a class reads the reason when this window is back, however long that takes', () => {
  const tell = vi.spyOn(toast, 'warning');
  const { enter, shell } = startEntrance();
  enter(useCourseHome);
  shell.receive('updatedAssistantTip');
  // The window does not count as visible here, so the event only notes the new role; the next
  // reload shows the notice and clears the note, which is why two reloads give one.
  expect(tell).not.toHaveBeenCalled();
  shell.receive('reload');
  shell.receive('reload');
  expect(tell.mock.calls).toEqual([['课程身份已变更，请重新进入教室']]);
});

test('teachers see the guide until they close it, and the drive knows about their phone', () => {
  const { enter, store, shell } = startEntrance();
  const { noviceStatus, closeNovice } = enter(useCourseHome);
  // Until the user's data arrive, is_teacher is unset and nobody counts as a teacher.
  expect(noviceStatus.value).toBe(false);
  store.changeUserInfo(TEACHER);
  return vi.waitFor(() => {
    expect(noviceStatus.value).toBe(true);
    expect(shell.settings.user_is_bindPhone).toBe(true);
    closeNovice();
    // A second course home starts with its own state, so it can know of the closing only through
    // the stored noviceStatus.
    expect(enter(useCourseHome).noviceStatus.value).toBe(false);
  });
});

test('unfinished reports get their logs one after another; those that the server refuses wait unpacked', async () => {
  const DAY_MS = 86_400_000;
  const report = (id: string, ageDays: number) => ({
    id,
    timeStamp: Date.now() - ageDays * DAY_MS,
    originType: 1,
  });
  // Each report ends differently: 6 is refused by the server, 7 is too old, 8 gets its logs, and
  // the upload of 9 fails.
  const [others, tooOld, first, second] = [report('6', 2), report('7', 31), report('8', 2), report('9', 1)];
  const { enter, services, shell, asked } = startEntrance(
    {
      'user.get_feedback': ({ id }) => {
        if (id === others.id) throw refusal(404);
        return [{ content: '{"report_text":["No sound"],"log_file":""}' }];
      },
    },
    { unUploadedLogsReports: [others, tooOld, first, second] },
  );
  // The mocked promise resolves at once, but the upload counts as ended only when the test calls
  // success or error.
  const upload = vi.spyOn(services.courseWareService, 'uploadFile').mockResolvedValue();
  const packed = () => shell.sent.flatMap(({ channel, values }) => (channel === 'reportXLog' ? values : []));
  const answer = ({ id, originType }: typeof first) =>
    shell.receive('readFileDone', [{ data: new Uint8Array([1]), id, originType }]);

  enter(() => useLogUpload(() => 0));
  await vi.waitFor(() => expect(packed()).toEqual([first]));
  answer(first);
  await vi.waitFor(() => expect(upload).toHaveBeenCalledOnce());
  // The first archive is still being uploaded, so the second report must not be packed yet.
  expect(packed()).toEqual([first]);
  const [file, { success }] = upload.mock.lastCall!;
  success(`http://files/${file.md5}`);
  await vi.waitFor(() => expect(packed()).toEqual([first, second]));
  answer(second);
  await vi.waitFor(() => expect(upload).toHaveBeenCalledTimes(2));
  // With false as the second argument no further try follows, so the failure is final and the
  // report stays stored.
  upload.mock.lastCall![1].error(new Error('The line broke'), false);

  // Age has removed 7 and success has removed 8; a refused report and a failed upload both stay
  // for a later start.
  expect(shell.settings.unUploadedLogsReports).toEqual([others, second]);
  expect(asked('user.feedback_update')).toMatchObject([
    { id: '8', origin_type: '1', content: expect.stringMatching(/No sound.*http:\/\/files\/[\da-f]{32}/) },
  ]);
});
