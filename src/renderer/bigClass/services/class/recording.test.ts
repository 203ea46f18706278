/*
 * Tests the recording class against a faked bridge and faked server commands. Handlers that the
 * class registers land in `heard`, and `say` calls them as the recording window would. A faked
 * start answers by itself in a microtask, with whatever `answer` holds at that moment. Each test
 * begins with a new store, no counted calls and no handlers, so that the exact call counts below
 * hold.
 */
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { useOperateAuthModule, usePersonalInfoModule } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import type { UserService } from '../user-service';

type Answer = { type: string };
const heard = new Map<string, (answer: Answer) => void>();
/**
 * Without a handler on the channel this does nothing, as on `shareRecord` once a start has been
 * answered.
 */
const say = (channel: string, type: string) => heard.get(channel)?.({ type });
/** The recording window's answer to a start. */
let answer: string;
const ipc = {
  // Holds one handler for a channel: a second registration replaces the first.
  registerIpcEvent(channel: string, handler: (answer: Answer) => void) {
    heard.set(channel, handler);
    return () => heard.delete(channel);
  },
  startShareRecord: vi.fn(() => queueMicrotask(() => say('shareRecord', answer))),
  stopShareRecord: vi.fn(),
  sendUserAudioAvailable: vi.fn(),
  closeShareRecordMic: vi.fn(),
};
// Vitest hoists this call, but the factory runs when the bridge is first imported and needs `ipc`
// by then. A static import of the class would come too early.
vi.mock('@classroom/bridge', () => ({ bigClassIpc: ipc }));
const commands = {
  canUseLocalRecord: vi.fn(async () => ({ can_use_local_record: 1 })),
  startRecord: vi.fn(async () => {}),
  stopRecord: vi.fn(async () => {}),
};
vi.mock('../class-commands', () => ({ classCommands: commands }));
const { Recording } = await import('./recording');

const user = { isTeacherRole: () => true, isStaff: () => true, getLiveType: () => 1 } as UserService;
const onLost = vi.fn();

beforeEach(() => {
  setActivePinia(createPinia());
  // Forgets the calls but keeps the implementations, so a faked start still answers.
  vi.clearAllMocks();
  heard.clear();
  answer = 'startShareRecordSuccess';
});

test('a class is recorded here even when the question whether it may was unanswered at first', async () => {
  commands.canUseLocalRecord.mockRejectedValueOnce(new Error('offline'));
  const recording = new Recording(user, onLost);
  await expect(recording.init()).rejects.toThrow('offline');
  // The failed question was forgotten, so the start asks again, is told 1 and uses the window.
  expect(await recording.start()).toBe('startRecordSuccess');
  expect(ipc.startShareRecord.mock.calls).toEqual([[1]]);
});

test('a recording that breaks off goes on, unless it was stopped; the user hears when it cannot', async () => {
  const recording = new Recording(user, onLost);
  const breakOff = async () => {
    say('canUseShareRecord', 'canUseShareRecord');
    // A timer runs after the queued answer and the awaits that follow it, so the counts are final
    // when they are read.
    await new Promise((done) => setTimeout(done));
    return [ipc.startShareRecord.mock.calls.length, onLost.mock.calls.length];
  };
  await recording.init();
  // Nothing was started yet, so there is no recording to resume.
  expect(await breakOff()).toEqual([0, 0]);
  await recording.start();
  // One call from the start and one from the first restart.
  expect(await breakOff()).toEqual([2, 0]);
  expect(await breakOff()).toEqual([3, 0]);
  expect(await breakOff()).toEqual([4, 0]);
  // The fourth break within 30 seconds exceeds the three restarts allowed: no further call to the
  // window, but one to `onLost`.
  expect(await breakOff()).toEqual([4, 1]);
  // The user tries again.
  expect(await recording.start()).toBe('startRecordSuccess');
  // The cloud part never failed, so the second start only repeats the local one.
  expect(commands.startRecord).toHaveBeenCalledOnce();
  await recording.stop();
  expect(await breakOff()).toEqual([5, 1]);
});

test('a start that is overtaken by the end of the class reports nothing, and the next one records', async () => {
  const recording = new Recording(user, onLost);
  const started = recording.start();
  // The start still waits for the answer whether it may record; stopping now makes it return
  // before it reaches the window.
  await recording.stop();
  expect(await started).toBeUndefined();
  expect(ipc.startShareRecord).not.toHaveBeenCalled();
  expect(await recording.start()).toBe('startRecordSuccess');
});

test('what the teacher says while muted is in no recording, whether or not the server knows that he is', async () => {
  usePersonalInfoModule().initUserInfo({ user_id: 't1', role: 0 });
  const { addNewUser, syncStateNewAction } = useOperateAuthModule();
  addNewUser({ user_id: 't1', role: 0, is_forbid_microphone: 0 } as MemberRecord);
  await new Recording(user, onLost).init();
  for (const flag of [1, 0] as const) {
    syncStateNewAction({ userId: 't1', stateType: 'is_forbid_microphone', flag });
    // The watcher runs on the next tick. Without this wait the flag would go from 0 to 1 and back
    // unseen, and no call would be made.
    await nextTick();
  }
  expect(ipc.closeShareRecordMic.mock.calls).toEqual([[true], [false]]);
});
