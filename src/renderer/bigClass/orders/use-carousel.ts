import { onScopeDispose } from 'vue';
import { CarouselModes, ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { usePodium } from './podium';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useUsersModule,
  type Carousel,
} from '@classroom/store';
import { findMember, isAssistantMember, isStudentMember } from '@classroom/store/members';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';

/** The seat is free by then. */
const SEAT_CHANGE_MS = 1000;
const USUAL_SECONDS = 30;

type Setting = { isOpenCarousel: unknown; carouselMode: unknown; seconds: unknown };

const toCarousel = ({ isOpenCarousel, carouselMode, seconds }: Setting): Carousel => ({
  isOpenCarousel: Boolean(Number(isOpenCarousel)),
  carouselMode: Number(carouselMode) as Carousel['carouselMode'],
  // A timer takes anything else for "at once".
  seconds: Number(seconds) >= 1 ? Number(seconds) : USUAL_SECONDS,
});

/**
 * Students take turns on the podium. The teacher's client moves them; assistants change the settings and
 * ask it to start or stop.
 */
export function useCarousel() {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, ToolService, courseManage, user } = services;
  const { _changePodiumStatus } = usePodium(services);
  const classGlobal = useClassGlobalModule();
  const operate = useOperateAuthModule();
  const root = useRootStore();
  const self = usePersonalInfoModule();
  let turns: ReturnType<typeof setInterval> | undefined;
  let nextUp: ReturnType<typeof setTimeout> | undefined;
  let isGone = false;

  const memberOf = (id: string) => findMember(useUsersModule().users, id);
  const logFailure = (error: unknown) => ipc.consoleLog(error, 'warn');
  const keep = (setting: Setting) => classGlobal.commit('SYNC_CAROUSEL_STATE', toCarousel(setting));
  const candidates = () => operate.getNewOnlineAndNotOnPlatformList.filter(isStudentMember);
  const isTeacherOnline = () => Boolean(classGlobal.getNewTeacher?.is_online);
  const haveAssistantsAllSeats = () => classGlobal.assistantPlatformIdsList.length >= root.platformNum;

  /* Settings */

  function _syncCarouselState(action: 'sync-carousel' | 'open-carousel' = 'sync-carousel'): void {
    quorvoMsg.sentCustomMsg({
      type: Kinds.CAROUSEL_MSG,
      data: { action, carouselData: { ...classGlobal.carousel } },
    });
  }

  /** A failure is logged, and the others then hear nothing of the settings. */
  async function _setRotationSetting(): Promise<void> {
    const { isOpenCarousel, carouselMode: type, seconds: eachTime } = classGlobal.carousel;
    const isStart = isOpenCarousel ? 1 : 0;
    try {
      await ToolService.setRotationSetting({ isStart, type, eachTime, teacherId: self.getSelfUserId });
      _syncCarouselState();
    } catch (error) {
      logFailure(error);
    }
  }

  async function readSettings(): Promise<void> {
    try {
      const stored = await ToolService.getRotationSetting();
      if (Array.isArray(stored)) return;
      keep({ isOpenCarousel: stored.is_start, carouselMode: stored.type, seconds: stored.each_time });
    } catch (error) {
      logFailure(error);
    }
  }

  function receive(action: string, setting: Setting): void {
    if (!self.selfIsStaff) return;
    const { seconds } = classGlobal.carousel;
    keep(setting);
    if (!user.isTeacherRole()) return;
    const { isOpenCarousel, seconds: newSeconds } = classGlobal.carousel;
    if (action === 'open-carousel') void changeCarouselState();
    else if (!isOpenCarousel) stopCarouse();
    else if (seconds !== newSeconds) {
      stopCarouse();
      openCarousel();
    }
  }

  /** From the window of the members' list. */
  async function changeSettings(setting: Setting): Promise<void> {
    const wasOpen = classGlobal.carousel.isOpenCarousel;
    keep(setting);
    const { isOpenCarousel } = classGlobal.carousel;
    if (isOpenCarousel !== wasOpen) await changeCarouselState();
    else if (isOpenCarousel) {
      if (user.isTeacherRole()) stopCarouse();
      await _setRotationSetting();
      if (user.isTeacherRole()) openCarousel();
    }
  }

  async function changeCarouselState(): Promise<void> {
    if (classGlobal.carousel.isOpenCarousel) await turnOn();
    else if (!user.isTeacherRole()) {
      if (isTeacherOnline()) _syncCarouselState('open-carousel');
      // Whoever comes back goes on with the turns that the server knows.
      else await _setRotationSetting();
    } else {
      stopCarouse();
      void _setRotationSetting();
      sendLog();
    }
  }

  async function turnOn(): Promise<void> {
    await courseManage.getPlatformNumber().catch(logFailure);
    if (haveAssistantsAllSeats()) {
      toast.error(t('c_taFullPlatform'));
      keep({ ...classGlobal.carousel, isOpenCarousel: false });
      _syncCarouselState();
    } else if (user.isTeacherRole()) {
      await _setRotationSetting();
      _resetNextOnPlatformIdsList();
      openCarousel();
      sendLog();
    } else if (isTeacherOnline()) _syncCarouselState('open-carousel');
    else {
      keep({ ...classGlobal.carousel, isOpenCarousel: false });
      toast.error(t('c_waitTutorInClassToOpen'));
    }
  }

  const sendLog = () =>
    services.sensorsLogService.sentLog('ADM01007_take_turns_on_stage', { button_status: 1 });

  /* Turns */

  function openCarousel(): void {
    // It may have been turned off, or the class be over, since the server was asked.
    if (isGone || !classGlobal.getIsOpenCarousel) return;
    const free = Math.max(0, root.platformNum - classGlobal.onPlatformUserIdList.length);
    for (const id of classGlobal.nextOnPlatformIdsList.slice(0, free))
      void _changePodiumStatus(memberOf(id), 1);
    startTurns();
  }

  function startTurns(): void {
    clearInterval(turns);
    turns = setInterval(_startCarouse, classGlobal.carousel.seconds * 1000);
  }

  function stopCarouse(): void {
    clearTimeout(nextUp);
    clearInterval(turns);
  }

  function _startCarouse(): void {
    if (candidates().length === 0) return;
    const isFull = classGlobal.onPlatformUserIdList.length >= root.platformNum;
    if (isFull && !_goDown()) return;
    clearTimeout(nextUp);
    nextUp = setTimeout(_goUp, SEAT_CHANGE_MS);
  }

  /** False when everybody stays: assistants and those on the board keep their seats. */
  function _goDown(): boolean {
    const onBoard = classGlobal.getNewOnBoardIdsList;
    const next = operate.getNewOnPlatformList.find(
      (one) => !isAssistantMember(one) && !onBoard.includes(one.user_id),
    );
    if (next) void _changePodiumStatus(next, 0);
    return next !== undefined;
  }

  function _goUp(): void {
    if (classGlobal.nextOnPlatformIdsList.length === 0) _resetNextOnPlatformIdsList();
    const queue = classGlobal.nextOnPlatformIdsList;
    const isRandom = classGlobal.carousel.carouselMode === CarouselModes.RANDOM;
    const id = queue[isRandom ? Math.floor(Math.random() * queue.length) : 0];
    if (id === undefined) return;
    void _changePodiumStatus(memberOf(id), 1);
    classGlobal.commit('REMOVE_NEXT_ON_PLATFORM_IDS_LIST', id);
  }

  function _resetNextOnPlatformIdsList(): void {
    classGlobal.commit(
      'ADD_NEXT_ON_PLATFORM_IDS_LIST',
      candidates().map(({ user_id }) => user_id),
    );
  }

  /** This client comes in, or comes back: changes were missed, and the teacher's turns go on. */
  async function resume(): Promise<void> {
    if (!self.selfIsStaff || !root.inClass) return;
    await readSettings();
    if (!user.isTeacherRole() || isGone) return;
    if (classGlobal.getIsOpenCarousel) startTurns();
    else stopCarouse();
  }

  const subscriptions = [
    quorvoMsg.on(`getCustomMsg-${Kinds.CAROUSEL_MSG}`, ({ data }) => {
      if (data.carouselData) receive(data.action, data.carouselData);
    }),
    quorvoMsg.on(`sendCustomFail-${Kinds.CAROUSEL_MSG}`, ({ data }) => {
      if (data.action !== 'open-carousel' || user.isTeacherRole()) return;
      // The teacher's client has not heard of it; the server knows whether the turns run there.
      keep({ ...classGlobal.carousel, isOpenCarousel: false });
      void readSettings();
      toast.error(t('c_networkError'));
    }),
    quorvoMsg.on('txim-init', () => void resume()),
  ];
  onScopeDispose(() => {
    isGone = true;
    subscriptions.forEach((stop) => stop());
    stopCarouse();
  });

  return { changeSettings };
}
