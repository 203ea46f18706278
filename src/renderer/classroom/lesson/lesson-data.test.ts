/*
 * Checks the lesson service with a fake shell in place of the settings and a mocked `post` in
 * place of the server. Before each test the store and the service are built anew from the same
 * small lesson record. What a call changes is then looked for in the store, the service's own copy
 * and the settings.
 */
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { BigClassHttp } from '@foundation/http/clients';
import { installFakeShell, type FakeShell } from '@foundation/testing/fake-shell';
import { useBoardModule, useRootStore } from '../store';
import { LessonDataService } from './lesson-data';

const post = vi.spyOn(BigClassHttp, 'post');
let shell: FakeShell;
let lesson: LessonDataService;

beforeEach(() => {
  vi.clearAllMocks();
  post.mockResolvedValue({});
  shell = installFakeShell({ settings: { bigClass: '{"id":"1001","app_id":"shop","title":"Algebra"}' } });
  setActivePinia(createPinia());
  // Comes last: the service reads its record from the shell's settings while it is constructed.
  lesson = new LessonDataService();
});

test('fields are read by short names or their own', () => {
  expect(lesson.getLessonData('lessonId', 'title', 'playUrl')).toEqual({
    lessonId: '1001',
    title: 'Algebra',
    playUrl: undefined,
  });
});

// A negative time is raised to 0. The half hour includes its limit: 1800 gives the interactive
// stage (3), 1801 still the state before class (0).
test.each([
  [-5, 0, 3],
  [1800, 1800, 3],
  [1801, 1801, 0],
])('%d seconds before class', (seconds, beforeTime, state) => {
  lesson.updateBeforeClassLessonState(seconds);
  expect(useRootStore()).toMatchObject({ beforeTime, lessonState: state });
  expect(lesson.getLessonData('lessonState')).toEqual({ lessonState: state });
  expect(JSON.parse(shell.settings.bigClass!)).toMatchObject({ id: '1001', lesson_state: state });
});

test('the configuration is asked for until it comes, then remembered', async () => {
  // The first request fails, the second is remembered, and the third call finds it: two requests
  // for three calls.
  post.mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ enable_double_stream: 1 });
  await expect(lesson.getGrayConfig()).resolves.toBeNull();
  await expect(lesson.getGrayConfig()).resolves.toEqual({ enable_double_stream: 1 });
  await lesson.getGrayConfig();
  expect(post).toHaveBeenCalledTimes(2);
});

test('a board follows the teacher until it is set free', async () => {
  const pageInfo = { boardPage: 0, boardMaxPage: 0, boardSyncStatus: false };
  useBoardModule().commit('setBoardPageInfo', { boardId: 'free', pageInfo });
  // No page info is stored for 'new', so the default, true, applies.
  expect(lesson.getBoardSyncStatus('new')).toBe(true);
  expect(lesson.getBoardSyncStatus('free')).toBe(false);
  await lesson.updateBoardSyncStatus('free', false, 3);
  expect(post).toHaveBeenCalledWith('course/qv.big_class.lesson.update_whiteboard_status', {
    app_id: 'shop',
    lesson_id: '1001',
    is_sync_wb: 0,
    wb_id: 'free',
    t_wb_page: 3,
  });
});
