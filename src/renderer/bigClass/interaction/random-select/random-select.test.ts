// @vitest-environment happy-dom
import { nextTick } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useOperateAuthModule, useToolsModule } from '@classroom/store';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { member, openClass } from '../../testing/open-class';

const toast = { error: vi.fn(), info: vi.fn(), warning: vi.fn() };
vi.mock('@foundation/ui', () => ({ toast }));
vi.mock('@foundation/ui/toast/toast', () => ({ toast }));
vi.mock('../../tool-window/tool-closing', () => ({
  useToolClose: () => ({ checkToolAuth: async () => 'token' }),
}));
vi.mock('../use-podium-button', () => ({ usePodiumButton: () => vi.fn() }));

/**
 * True means that the room has been told; a test answers false once to play a message that didn't
 * get through.
 */
const send = vi.fn(async (_message: object) => true);
const startRandomSelect = vi.fn(async (..._values: unknown[]) => ({ result: { userId: 's2' } }));
const updateToolState = vi.fn(async (..._values: unknown[]) => {});
/**
 * The server's view of the open tools: the random select, kind 3, is open under k3. A close asks
 * for it when the key is in doubt.
 */
const getToolState = async () => ({ list: [{ tools_type: 3, unique_key: 'k3' }] });
const ToolService = { startRandomSelect, updateToolState, getToolState };
const services = { courseManage: { sendLessonParamsByIm: send }, ToolService };
/**
 * Loaded only now because vi.mock is hoisted above the constants, while its factories read `toast`
 * when the mocked module is first loaded.
 */
const { useRandomSelect } = await import('./use-random-select');

const enterClass = () => openClass({ lessonState: 1, services });
let room: ReturnType<typeof enterClass>;
beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  room = enterClass();
  for (const id of ['s1', 's2']) useOperateAuthModule().addNewUser(member(id));
  // Set before a test enters the composable, whose watcher of the id therefore notices only
  // changes made later.
  useToolsModule().commit('setRandomSelectAttr', { key: 'id', value: 'k3' });
  useToolsModule().commit('setRandomSelectAttr', { key: 'isOpen', value: true });
});
afterEach(() => vi.useRealTimers());

test('the strip spins once the class knows the pick, and can be started again', async () => {
  const draw = room.enter(useRandomSelect);
  // The server has picked, but the room wasn't told: the strip must stay still and the button must
  // become free again.
  send.mockResolvedValueOnce(false);
  await draw.start();
  expect([draw.select.value.isStart, draw.isSending.value]).toEqual([false, false]);

  await draw.start();
  // The watcher of isStart sets the spin timer after a tick; the clock may move only then.
  await nextTick();
  const userList = ['s1', 's2'].map((userId) => ({ userId, userName: userId }));
  expect(startRandomSelect).toHaveBeenLastCalledWith(userList, 'k3');
  expect(send.mock.lastCall![0]).toMatchObject({ data: { userList, result: { userId: 's2' } } });
  expect([draw.select.value.isStart, draw.isResting.value]).toEqual([true, false]);
  // 2600 ms of spin and 800 ms of rest: isStart falls back, while the strip goes on standing on
  // the pick.
  await vi.advanceTimersByTimeAsync(3400);
  expect([draw.select.value.isStart, draw.isResting.value]).toEqual([false, true]);
  expect(draw.pick.value?.user_id).toBe('s2');
});

// The draw is in the store before the composable is set up, so it rests without a spin. 'gone' has
// no member record and still counts as a candidate.
test('who comes into a finished draw sees its pick at once', () => {
  useToolsModule().startRandomSelect({
    result: { userId: 's1' },
    userList: [{ userId: 'gone' }, { userId: 's1' }],
  });
  const draw = room.enter(useRandomSelect);
  expect([draw.isResting.value, draw.candidates.value.length]).toEqual([true, 2]);
});

test('a pick whose answer is lost is made again; one that comes after the close opens nothing', async () => {
  const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  // The candidate list in the store is still the same array after the lost answer, so the pick is
  // asked for again, and no error is shown.
  startRandomSelect.mockRejectedValueOnce(silence);
  const draw = room.enter(useRandomSelect);
  void draw.start();
  await vi.advanceTimersByTimeAsync(1000);
  expect([draw.select.value.isStart, toast.error.mock.calls]).toEqual([true, []]);

  // Longer than a spin and its rest together, since start does nothing while isStart is set.
  await vi.advanceTimersByTimeAsync(4000);
  // A colleague draws during the silence.
  startRandomSelect.mockRejectedValueOnce(silence);
  const silent = draw.start();
  // Replaces the candidate list before the lost answer is handled. The retry sees another array
  // and gives up, so the colleague's s1 stays and nothing more is sent.
  useToolsModule().startRandomSelect({ result: { userId: 's1' }, userList: [{ userId: 's1' }] });
  await silent;
  expect([send.mock.calls.length, draw.select.value.result]).toEqual([1, 's1']);

  await vi.advanceTimersByTimeAsync(4000);
  const late = draw.start();
  // The pick arrives after the tool has closed, and start returns before it tells the room.
  useToolsModule().initRandomSelect();
  await late;
  expect([send.mock.calls.length, draw.select.value.isOpen]).toEqual([1, false]);
});

test('a colleague has opened it at the same moment: the one that the server has is closed', async () => {
  const draw = room.enter(useRandomSelect);
  // A change from one key to another marks the key as uncertain. The close then asks the server
  // and closes k3, not the k2 shown here.
  useToolsModule().commit('setRandomSelectAttr', { key: 'id', value: 'k2' });
  await draw.close();
  expect(updateToolState.mock.lastCall!.slice(0, 3)).toEqual([3, 0, 'k3']);
  expect([draw.select.value.isOpen, send.mock.calls.length]).toEqual([false, 1]);
});

test.each([
  { meanwhile: 'the server has said that it is closed', id: '', told: 1 },
  { meanwhile: 'a colleague has opened the next one', id: 'k4', told: 0 },
])('before the answer to a close $meanwhile: the room is told $told times', async ({ id, told }) => {
  const draw = room.enter(useRandomSelect);
  // The store changes while the update is on its way. An empty id still lets the close be told; k4
  // belongs to another draw, which this close must leave alone.
  updateToolState.mockImplementationOnce(async () => {
    useToolsModule().initRandomSelect();
    useToolsModule().commit('setRandomSelectAttr', { key: 'id', value: id });
  });
  await draw.close();
  expect(send).toHaveBeenCalledTimes(told);
});
