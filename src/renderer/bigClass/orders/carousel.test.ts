// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useClassGlobalModule, useOperateAuthModule, useRootStore } from '@classroom/store';
import type { RoleCode } from '@common/records';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { toast } from '@foundation/ui/toast/toast';
import { member, openClass } from '../testing/open-class';
import { useCarousel } from './use-carousel';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The stubs answer at once and with success; a test that needs a slow, refusing or silent server
 * replaces single answers. By default no carousel is stored, since the setting comes back as an
 * empty list.
 */
function enterClass(role: RoleCode) {
  return openClass({
    role,
    services: {
      quorvoTrtc: { stopRemoteView() {} },
      courseManage: {
        getPlatformNumber: vi.fn().mockResolvedValue(2),
        updatePlatformState: vi.fn().mockResolvedValue({}),
      },
      ToolService: {
        getRotationSetting: vi.fn().mockResolvedValue([]),
        setRotationSetting: vi.fn().mockResolvedValue({}),
      },
    },
  });
}

// Each change has two steps: at 30 seconds a goes down, and c takes the free place one second
// later.
test('the carousel fills free places, then changes one member each turn', async () => {
  const { services, enter } = enterClass(0);
  useRootStore().commit('setLessonState', 1);
  useRootStore().commit('setPlatformNum', 2);
  for (const id of ['a', 'b', 'c', 'd']) useOperateAuthModule().addNewUser(member(id));
  const { changeSettings, leave } = enter(useCarousel);
  const onPodium = () => useClassGlobalModule().onPlatformUserIdList;

  await changeSettings({ isOpenCarousel: true, carouselMode: 1, seconds: 30 });
  // Advancing by zero lets the promises and timers that are already due finish, which fills both
  // places before any turn has passed.
  await vi.advanceTimersByTimeAsync(0);
  expect(onPodium()).toEqual(['a', 'b']);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(onPodium()).toEqual(['b']);
  await vi.advanceTimersByTimeAsync(1000);
  expect(onPodium()).toEqual(['b', 'c']);

  services.quorvoMsg.receive(Kinds.CAROUSEL_MSG, {
    action: 'sync-carousel',
    carouselData: { isOpenCarousel: 1, carouselMode: 1, seconds: 5 },
  });
  // Five seconds for the new turn and one for the gap: b is gone and d is up. Had the old 30
  // seconds stayed in force, b and c would still be there.
  await vi.advanceTimersByTimeAsync(6000);
  expect(onPodium()).toEqual(['c', 'd']);
  leave();
  // Sixty seconds would hold many turns of five, so an unchanged podium shows that leaving has
  // stopped them.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(onPodium()).toEqual(['c', 'd']);
});

test('behind a slow server the next goes up once the other is down; who was refused is next again', async () => {
  const { services, enter } = enterClass(0);
  useRootStore().commit('setLessonState', 1);
  useRootStore().commit('setPlatformNum', 1);
  for (const id of ['a', 'b', 'c']) useOperateAuthModule().addNewUser(member(id));
  const { updatePlatformState } = services.courseManage;
  vi.spyOn(toast, 'error').mockReturnValue({} as never);
  const onPodium = () => useClassGlobalModule().onPlatformUserIdList.join();
  const seen: string[] = [];
  const wait = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    seen.push(onPodium());
  };
  await enter(useCarousel).changeSettings({ isOpenCarousel: true, carouselMode: 1, seconds: 30 });
  await wait(0);
  // Taking a down begins at second 30 and is answered at 35. The sample at 34 therefore still has
  // a, and the one at 36 has b, who goes up a second after the place is free.
  updatePlatformState.mockImplementationOnce(() => new Promise((done) => setTimeout(done, 5000)));
  await wait(34);
  await wait(2);
  // The next two calls are b going down, which succeeds, and c going up, which is refused: at
  // second 62 the podium is empty. At 92 it holds c and not a, because the refused member has kept
  // his place in the queue.
  updatePlatformState.mockResolvedValueOnce({}).mockRejectedValueOnce({ msg: 'Not now' });
  await wait(26);
  await wait(30);
  expect(seen).toEqual(['a', 'a', 'b', '', 'c']);
});

test('the turns of the carousel go on when the teacher comes back, in a time that a timer can keep', async () => {
  const { services, enter } = enterClass(0);
  useRootStore().commit('setLessonState', 1);
  useRootStore().commit('setPlatformNum', 1);
  for (const id of ['a', 'b']) useOperateAuthModule().addNewUser(member(id));
  // The first question gets no answer and later ones do, so a can only go up if the carousel asks
  // again. The stored setting holds texts, '1' where messages carry the number 1.
  services.ToolService.getRotationSetting
    .mockRejectedValueOnce(new HttpFailure({ url: '', msg: 'No answer', code: FailureCodes.NO_ANSWER }))
    .mockResolvedValue({ is_start: '1', type: '1', each_time: '' });
  enter(useCarousel);
  services.quorvoMsg.emit('txim-init', true);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(useClassGlobalModule().onPlatformUserIdList).toEqual([]);
  await vi.advanceTimersByTimeAsync(12_000);
  expect(useClassGlobalModule().onPlatformUserIdList).toEqual(['a']);
  // An assistant has ended them without having seen him come back.
  const carouselData = { isOpenCarousel: 0, carouselMode: 1, seconds: 30 };
  services.quorvoMsg.receive(Kinds.CAROUSEL_MSG, { action: 'sync-carousel', carouselData });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(useClassGlobalModule().onPlatformUserIdList).toEqual(['a']);
});

test('a carousel that is turned off while the server is asked moves nobody, and is off there, too', async () => {
  const { services, enter } = enterClass(0);
  useRootStore().commit('setLessonState', 1);
  useRootStore().commit('setPlatformNum', 2);
  useOperateAuthModule().addNewUser(member('a'));
  const { changeSettings } = enter(useCarousel);
  let answer = () => {};
  // The executor runs at once, so answer is already the resolver when the test calls it; until
  // then the first request stays open.
  services.ToolService.setRotationSetting.mockReturnValueOnce(new Promise<void>((done) => (answer = done)));
  const start = changeSettings({ isOpenCarousel: true, carouselMode: 1, seconds: 30 });
  await vi.advanceTimersByTimeAsync(0);
  await changeSettings({ isOpenCarousel: false, carouselMode: 1, seconds: 30 });
  const stored = () => services.ToolService.setRotationSetting.mock.calls.map(([{ isStart }]) => isStart);
  // Switching off has returned while the first request is open, yet its 0 is not sent: it could
  // overtake the 1 and leave the server with a running carousel.
  expect(stored()).toEqual([1]);
  answer();
  await start;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(stored()).toEqual([1, 0]);
  expect(services.courseManage.updatePlatformState).not.toHaveBeenCalled();
});

test('a full podium that nobody can leave keeps everybody, and whoever waits his turn', async () => {
  const { services, enter } = enterClass(0);
  useRootStore().commit('setLessonState', 1);
  useRootStore().commit('setPlatformNum', 2);
  // Both places are taken, one by an assistant and one by a member whose video is on the board,
  // and a turn takes neither of them down.
  useOperateAuthModule().addNewUser(member('an assistant', { is_assistant: 1, on_platform: 1 }));
  useOperateAuthModule().addNewUser(member('on the board', { on_platform: 1 }));
  useOperateAuthModule().addOnBoardId({ userId: 'on the board', onBoardDetail: { mode: 0 } });
  useOperateAuthModule().addNewUser(member('waiting'));
  const error = vi.spyOn(toast, 'error').mockClear();
  await enter(useCarousel).changeSettings({ isOpenCarousel: true, carouselMode: 1, seconds: 30 });
  // Thirty seconds for the turn and one for the gap have passed, so a change would have shown by
  // now.
  await vi.advanceTimersByTimeAsync(32_000);
  expect(services.courseManage.updatePlatformState).not.toHaveBeenCalled();
  expect(error).not.toHaveBeenCalled();
  expect(useClassGlobalModule().nextOnPlatformIdsList).toEqual(['waiting']);
});

test('turns that an assistant ends while the teacher is away do not go on when he comes back', async () => {
  const { services, enter } = enterClass(2);
  useClassGlobalModule().commit('setIsOpenCarousel', true);
  await enter(useCarousel).changeSettings({ isOpenCarousel: false, carouselMode: 1, seconds: 30 });
  // toMatchObject compares the length of the list too, so the setting is sent exactly once, with
  // isStart 0.
  expect(services.ToolService.setRotationSetting.mock.calls).toMatchObject([[{ isStart: 0 }]]);
});

test('turns that an assistant could not order are off again, unless they run', async () => {
  const { services, enter } = enterClass(2);
  useRootStore().commit('setLessonState', 1);
  const teacher = member('t', { role: 0 });
  useOperateAuthModule().addNewUser(teacher);
  useClassGlobalModule().commit('setTeacher', teacher);
  services.quorvoMsg.sentCustomMsg = (message) => {
    // The failure follows in a microtask, so the sender already has the returned message when it
    // hears of it.
    queueMicrotask(() => services.quorvoMsg.emit(`sendCustomFail-${message.type}`, message));
    return { ...message, id: 'm', userId: 'me' };
  };
  const { changeSettings, leave } = enter(useCarousel);
  const error = vi.spyOn(toast, 'error').mockReset();
  const classGlobal = useClassGlobalModule();
  // The server's answer decides: asked to start while nothing runs, the flag falls back to false;
  // asked to stop while turns run, it goes back to true.
  for (const isRunning of [false, true]) {
    services.ToolService.getRotationSetting.mockResolvedValue({
      is_start: isRunning,
      type: 1,
      each_time: 30,
    });
    classGlobal.commit('setIsOpenCarousel', isRunning);
    await changeSettings({ isOpenCarousel: !isRunning, carouselMode: 1, seconds: 30 });
    await vi.advanceTimersByTimeAsync(20_000);
    expect(classGlobal.getIsOpenCarousel).toBe(isRunning);
  }
  // Each failure is told once.
  expect(error).toHaveBeenCalledTimes(2);
  leave();
});
