// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { LessonStates } from '@foundation/constants';
import { refusal, SILENCE } from '@foundation/testing/page-stage';
import { DEFINITIONS } from '../../constants/definitions';
import { usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { liveCommands } from '../api';
import { LiveDefinition } from './live-definition';

const setVideoModel = vi.fn();
const updateQuality = vi.spyOn(liveCommands, 'updateQuality');
let definition: LiveDefinition;

beforeEach(() => {
  setVideoModel.mockClear();
  // A reset also drops the refusals and held answers that an earlier test has set, which clearing
  // would keep. Afterwards the server accepts everything.
  updateQuality.mockReset().mockResolvedValue({});
  const { services } = openLive({ services: { quorvoTrtc: { setVideoModel } } });
  definition = new LiveDefinition(services);
});

/**
 * The tick lets Vue's watchers run, and the timer then lets the promises that they have started go
 * on before anything is expected.
 */
const settle = async () => {
  await nextTick();
  await new Promise((resolve) => setTimeout(resolve));
};

// In the last row the highest level is asked for and refused: level 2 applies after that single
// request, without a second one.
test.each([
  ['the usual level', {}, false, 2],
  ['the highest one where the shop has it', {}, true, 3],
  ['the usual one on its own when the server refuses', { refused: true }, true, 2],
])('a live begins with %s', async (_what, { refused = false }: { refused?: boolean }, isHigh, level) => {
  if (refused) updateQuality.mockRejectedValue(refusal(5));
  useRoomModule().clientUseHighDefinition = isHigh;
  useRoomModule().roomInfoReady = true;
  await settle();
  expect(updateQuality).toHaveBeenCalledOnce();
  expect(useStatusBarModule().rateModel).toBe(level);
  expect(setVideoModel).toHaveBeenLastCalledWith(level);
});

test('a guest of a round table changes nothing of it', async () => {
  useRoomModule().setRoomInfo({ is_round_table_on: 1, user_id: 'guest', round_table_main_user_id: 'host' });
  useRoomModule().roomInfoReady = true;
  await settle();
  expect(updateQuality).not.toHaveBeenCalled();
});

test('whoever looks on changes nothing of the running live until he takes it over', async () => {
  useRoomModule().setRoomInfo({ push_state: 1, main_user_id: 'u_presenter' });
  useRoomModule().roomInfoReady = true;
  await settle();
  // The choice reaches the own picture at once, but the server hears of it only when the lesson
  // state changes below.
  await definition.change(1);
  expect(updateQuality).not.toHaveBeenCalled();
  expect(setVideoModel).toHaveBeenLastCalledWith(1);
  usePublicClassStore().lessonState = LessonStates.IN_CLASS;
  await settle();
  expect(updateQuality).toHaveBeenCalledExactlyOnceWith(DEFINITIONS[1]);
});

test('a live has the definition of whoever starts it, also when a colleague has chosen another one since', async () => {
  await definition.change(3);
  // Forgets the call for the choice itself but keeps the accepting answer, so the one call counted
  // below comes from the start.
  updateQuality.mockClear();
  usePublicClassStore().lessonState = LessonStates.IN_CLASS;
  await settle();
  expect(updateQuality).toHaveBeenCalledExactlyOnceWith(DEFINITIONS[3]);
});

test('of several choices the last one holds, also when an answer was lost', async () => {
  let answer = (_value: object) => {};
  // Holds the first request open. `answer` is set only once the request is made, so the first
  // change has to ask the server synchronously; otherwise the call below would do nothing and the
  // test would hang.
  updateQuality.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  const choices = [definition.change(0), definition.change(1), definition.change(3)];
  answer({});
  // Level 0 was already on its way and is accepted, 1 is overtaken while it waits, and 3 is the
  // last.
  expect(await Promise.all(choices)).toEqual([true, false, true]);
  expect(useStatusBarModule().rateModel).toBe(3);

  let fail = (_error: unknown) => {};
  updateQuality.mockImplementationOnce(() => new Promise((_resolve, reject) => (fail = reject)));
  const late = definition.change(1);
  const latest = definition.change(2);
  // The lost answer belongs to level 1, which 2 has already replaced: its promise gives false
  // instead of rejecting.
  fail(SILENCE);
  expect([await late, await latest]).toEqual([false, true]);
});

test('a refused choice rejects, and the shown level stays the one in force', async () => {
  await definition.change(1);
  // Level 1 is in force by now, so the refusal of 3 has to leave `rateModel` at 1 and pass its
  // code on to the caller.
  updateQuality.mockRejectedValue(refusal(5));
  await expect(definition.change(3)).rejects.toMatchObject({ code: 5 });
  expect(useStatusBarModule().rateModel).toBe(1);
});
