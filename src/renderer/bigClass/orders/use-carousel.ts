import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useClassGlobalModule, usePersonalInfoModule, useRootStore, type Carousel } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { keepStored } from '../keep-stored';
import { useClassroom } from '../page';
import { useEntryQuestion } from '../use-entry-question';
import { turnsOf } from './podium-services';
import { useCarouselTurns } from './use-carousel-turns';

const USUAL_SECONDS = 30;
const LONGEST_WAIT_MS = 3000;
/** The teacher's client has stored what an assistant asked for, also when a request was lost. */
const LONGEST_ANSWER_MS = 15_000;

type Setting = { isOpenCarousel: unknown; carouselMode: unknown; seconds: unknown };

const toCarousel = ({ isOpenCarousel, carouselMode, seconds }: Setting): Carousel => ({
  isOpenCarousel: Boolean(Number(isOpenCarousel)),
  carouselMode: Number(carouselMode) as Carousel['carouselMode'],
  // A timer takes anything else for "at once".
  seconds: Number(seconds) >= 1 ? Number(seconds) : USUAL_SECONDS,
});

/** Settings of the students' turns on the podium. Assistants ask the teacher's client to start or stop them. */
export function useCarousel() {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, ToolService, courseManage, user } = services;
  const { openCarousel, startTurns, stopCarouse, _resetNextOnPlatformIdsList } = useCarouselTurns();
  const classGlobal = useClassGlobalModule();
  const root = useRootStore();
  const self = usePersonalInfoModule();
  /** Own changes that the server may not know yet. */
  let unsaved = 0;
  let isGone = false;

  const logFailure = (error: unknown) => ipc.consoleLog(error, 'warn');
  const keep = (setting: Setting) => classGlobal.commit('SYNC_CAROUSEL_STATE', toCarousel(setting));
  const isTeacherOnline = () => Boolean(classGlobal.getNewTeacher?.is_online);
  const haveAssistantsAllPlaces = () => classGlobal.assistantPlatformIdsList.length >= root.platformNum;

  function _syncCarouselState(action: 'sync-carousel' | 'open-carousel' = 'sync-carousel'): void {
    quorvoMsg.sentCustomMsg({
      type: Kinds.CAROUSEL_MSG,
      data: { action, carouselData: { ...classGlobal.carousel } },
    });
  }

  /** The others hear of the settings once they are stored. The turns don't wait for a lost answer. */
  async function _setRotationSetting(): Promise<void> {
    unsaved += 1;
    const save = () => {
      const { isOpenCarousel, carouselMode: type, seconds: eachTime } = classGlobal.carousel;
      const isStart = isOpenCarousel ? 1 : 0;
      return ToolService.setRotationSetting({ isStart, type, eachTime, teacherId: self.getSelfUserId });
    };
    const saving = turnsOf(services)
      .take('carousel', async (isLatest) => {
        if ((await keepStored(save, { isWanted: isLatest })) && isLatest()) _syncCarouselState();
      })
      .catch(logFailure)
      .finally(() => (unsaved -= 1));
    await Promise.race([saving, new Promise((done) => setTimeout(done, LONGEST_WAIT_MS))]);
  }

  /** This client comes in, or comes back: changes were missed, and the teacher's turns go on. */
  const resume = useEntryQuestion({
    ask: () => ToolService.getRotationSetting(),
    changedBy: [Kinds.CAROUSEL_MSG],
    show(stored) {
      if (unsaved > 0) return;
      // Empty as long as nobody has turned it on.
      if (Array.isArray(stored)) keep({ ...classGlobal.carousel, isOpenCarousel: false });
      else keep({ isOpenCarousel: stored.is_start, carouselMode: stored.type, seconds: stored.each_time });
      if (!user.isTeacherRole() || isGone) return;
      if (classGlobal.getIsOpenCarousel) startTurns();
      else stopCarouse();
    },
  });

  let answer: ReturnType<typeof setTimeout> | undefined;

  /** His client does it and tells so, unless a break has kept the order from it: then the server knows what holds. */
  function askTeacher(): void {
    const isWanted = classGlobal.getIsOpenCarousel;
    _syncCarouselState('open-carousel');
    clearTimeout(answer);
    answer = setTimeout(async () => {
      await resume();
      if (classGlobal.getIsOpenCarousel !== isWanted) toast.error(t('c_networkError'));
    }, LONGEST_ANSWER_MS);
  }

  function receive(action: string, setting: Setting): void {
    if (!self.selfIsStaff) return;
    clearTimeout(answer);
    const { seconds } = classGlobal.carousel;
    keep(setting);
    if (!user.isTeacherRole()) return;
    const { isOpenCarousel, seconds: newSeconds } = classGlobal.carousel;
    if (action === 'open-carousel') void changeCarouselState();
    else if (!isOpenCarousel) stopCarouse();
    else if (seconds !== newSeconds) {
      stopCarouse();
      begin();
    }
  }

  /** From the window of the members' list. */
  async function changeSettings(setting: Setting): Promise<void> {
    clearTimeout(answer);
    const wasOpen = classGlobal.carousel.isOpenCarousel;
    keep(setting);
    const { isOpenCarousel } = classGlobal.carousel;
    if (isOpenCarousel !== wasOpen) await changeCarouselState();
    else if (isOpenCarousel) {
      if (user.isTeacherRole()) stopCarouse();
      await _setRotationSetting();
      if (user.isTeacherRole()) begin();
    }
  }

  async function changeCarouselState(): Promise<void> {
    if (classGlobal.carousel.isOpenCarousel) await turnOn();
    else if (!user.isTeacherRole()) {
      if (isTeacherOnline()) askTeacher();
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
    if (haveAssistantsAllPlaces()) {
      toast.error(t('c_taFullPlatform'));
      keep({ ...classGlobal.carousel, isOpenCarousel: false });
      _syncCarouselState();
    } else if (user.isTeacherRole()) {
      await _setRotationSetting();
      _resetNextOnPlatformIdsList();
      begin();
      sendLog();
    } else if (isTeacherOnline()) askTeacher();
    else {
      keep({ ...classGlobal.carousel, isOpenCarousel: false });
      toast.error(t('c_waitTutorInClassToOpen'));
    }
  }

  const sendLog = () =>
    services.sensorsLogService.sentLog('ADM01007_take_turns_on_stage', { button_status: 1 });

  function begin(): void {
    // It may have been turned off, or the class be over, since the server was asked.
    if (!isGone && classGlobal.getIsOpenCarousel) openCarousel();
  }

  const enter = () => {
    if (self.selfIsStaff && root.inClass) void resume();
  };

  const subscriptions = [
    quorvoMsg.on(`getCustomMsg-${Kinds.CAROUSEL_MSG}`, ({ data }) => {
      if (data.carouselData) receive(data.action, data.carouselData);
    }),
    quorvoMsg.on(`sendCustomFail-${Kinds.CAROUSEL_MSG}`, ({ data }) => {
      if (data.action !== 'open-carousel' || user.isTeacherRole()) return;
      clearTimeout(answer);
      // The teacher's client has not heard of it; the server knows whether the turns run there.
      keep({ ...classGlobal.carousel, isOpenCarousel: false });
      void resume();
      toast.error(t('c_networkError'));
    }),
    quorvoMsg.on('txim-init', enter),
    quorvoMsg.on('gateway-alone', enter),
  ];
  onScopeDispose(() => {
    isGone = true;
    clearTimeout(answer);
    subscriptions.forEach((stop) => stop());
  });

  return { changeSettings };
}
