// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, expect, test, vi } from 'vitest';
import { LessonDataService } from '@classroom/lesson';
import { setPageStage } from '@foundation/testing/page-stage';
import { MessageLogService } from './message-log-service';

// The first test fakes the clock, and the next must not inherit it.
afterEach(() => vi.useRealTimers());

test('the history follows the room: a lost message is kept all the same, and taken back after that', async () => {
  vi.useFakeTimers();
  const done: string[] = [];
  let isLost = true;
  setPageStage({
    'student_discuss_msg.save'() {
      if (isLost) throw new Error('No line');
      done.push('saved');
    },
    'discuss_msg.msg_revoked': () => void done.push('taken back'),
  });
  setActivePinia(createPinia());
  const log = new MessageLogService(new LessonDataService());
  // Neither call is awaited: the save can't succeed yet, and the faked clock moves only when it is
  // advanced below.
  void log.saveMessage({ id: 'l-s-1', contentType: 0, content: 'Oops' });
  void log.revokedMessage('l-s-1');
  // During this second the saves fail, and the request to take back has to wait behind them.
  await vi.advanceTimersByTimeAsync(1000);
  isLost = false;
  await vi.advanceTimersByTimeAsync(5000);
  // The order matters: a message can't be taken back from a history that doesn't hold it yet.
  expect(done).toEqual(['saved', 'taken back']);
});

test('a class in which nobody has written has an empty history', async () => {
  // The answer has null for both fields, which must become an empty list and 0.
  setPageStage({ 'discuss_msg.list': () => ({ list: null, total: null }) });
  setActivePinia(createPinia());
  const history = new MessageLogService(new LessonDataService()).getHistoryMessage();
  await expect(history).resolves.toEqual({ list: [], total: 0 });
});
