/*
 * Tests how `ShareRecordService` orders starts, stops and break-offs. The engine, the recording
 * and the bridge are mocked, so a test sees only the emitted answers and the calls on the shared
 * `recording` object. Each test gets a new service with an empty queue.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Recording } from './recording';
import { ShareRecordService } from './share-record-service';

// The service registers a listener as soon as it has the engine, so the mock needs `on`.
vi.mock('./class-room', () => ({ createEngine: async () => ({ on: () => undefined }) }));
vi.mock('./recording', () => ({ Recording: { start: vi.fn() } }));
vi.mock('./share-record-bridge', () => ({ shareRecordBridge: { recordLog: () => undefined } }));

const LESSON = { lesson: { lesson_id: '1', app_id: 'shop' }, liveType: 0 };
const recording = { stop: vi.fn(), muteTeacher: vi.fn(), followShare: vi.fn() };
const enter = vi.mocked(Recording.start);

let service: ShareRecordService;
let answers: string[];
const start = () => service.start(LESSON, async () => ({}));

beforeEach(() => {
  vi.clearAllMocks();
  enter.mockResolvedValue(recording as unknown as Recording);
  answers = [];
  service = new ShareRecordService();
  service.on('shareRecord', ({ type }) => answers.push(type));
});

test('a second start waits for the first and starts no second recording', async () => {
  await Promise.all([start(), start()]);
  expect(answers).toEqual(['startSuccess', 'startSuccess']);
  expect(enter).toHaveBeenCalledOnce();
});

// `stop` counts up at once, before the first start has its turn. That start remembered 0 stops and
// finds 1, so it ends its own recording; the second start remembered 1 and goes through.
test('a stop during the start ends the recording and answers a failure; the next start records again', async () => {
  await Promise.all([start(), service.stop(), start()]);
  expect(answers).toEqual(['startFail', 'startSuccess']);
  expect(recording.stop).toHaveBeenCalledOnce();
});

test('a recording that breaks off is reported, unless another client records or the next one already runs', async () => {
  const broken = vi.fn();
  service.on('brokenOff', broken);
  // A copy, because the service compares recordings by identity. Its `stop` is still the shared
  // mock, so the counts below cover all recordings.
  enter.mockResolvedValueOnce({ ...recording } as unknown as Recording);
  // Calls the `onEnded` that the given start received. It returns nothing to wait for, so the
  // timeout lets the queued step finish.
  const end = async (call: number, isReplaced: boolean) => {
    enter.mock.calls[call]![0].onEnded(isReplaced);
    await new Promise((done) => setTimeout(done));
  };
  await start();
  await service.stop();
  await start();
  await end(0, false);
  expect([broken.mock.calls.length, recording.stop.mock.calls.length]).toEqual([0, 1]);
  await end(1, false);
  expect([broken.mock.calls.length, recording.stop.mock.calls.length]).toEqual([1, 2]);
  await start();
  await end(2, true);
  expect([broken.mock.calls.length, recording.stop.mock.calls.length]).toEqual([1, 3]);
});

test('a start that fails is answered, and can be tried again', async () => {
  // Only the first start is rejected; the second gets the recording set in `beforeEach`.
  enter.mockRejectedValueOnce(new Error('-3301'));
  await start();
  await start();
  expect(answers).toEqual(['startFail', 'startSuccess']);
});
