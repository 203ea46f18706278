import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useClassGlobalModule, usePersonalInfoModule, useRootStore } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';
import { useEntryQuestion } from '../use-entry-question';
import { useCarouselSetting, type Setting } from './use-carousel-setting';
import { useCarouselTurns } from './use-carousel-turns';

/** The teacher's client has stored what an assistant asked for, also when a request was lost. */
const LONGEST_ANSWER_MS = 15_000;

/** Settings of the students' turns on the podium. Assistants ask the teacher's client to start or stop them. */
export function useCarousel() {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, ToolService, courseManage, user } = services;
  const { openCarousel, startTurns, stopCarouse, _resetNextOnPlatformIdsList } = useCarouselTurns();
  const { keep, isUnsaved, _syncCarouselState, _setRotationSetting } = useCarouselSetting();
  const classGlobal = useClassGlobalModule();
  const root = useRootStore();
  const self = usePersonalInfoModule();
  let isGone = false;

  const isTeacherOnline = () => Boolean(classGlobal.getNewTeacher?.is_online);
  const haveAssistantsAllPlaces = () => classGlobal.assistantPlatformIdsList.length >= root.platformNum;

  /** This client comes in, or comes back: changes were missed, and the teacher's turns go on. */
  const resume = useEntryQuestion({
    ask: () => ToolService.getRotationSetting(),
    changedBy: [Kinds.CAROUSEL_MSG],
    show(stored) {
      if (isUnsaved()) return;
      // The server gives an empty list as long as nobody has turned the carousel on.
      if (Array.isArray(stored)) keep({ ...classGlobal.carousel, isOpenCarousel: false });
      else keep({ isOpenCarousel: stored.is_start, carouselMode: stored.type, seconds: stored.each_time });
      if (!user.isTeacherRole() || isGone) return;
      if (classGlobal.getIsOpenCarousel) startTurns();
      else stopCarouse();
    },
  });

  let answer: ReturnType<typeof setTimeout> | undefined;

  /**
   * The teacher's client starts the carousel and tells so, unless a break has kept the order from it: then the
   * server knows what holds.
   */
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
      // After a reload the carousel goes on with the turns that the server knows.
      else await _setRotationSetting();
    } else {
      stopCarouse();
      void _setRotationSetting();
      sendLog();
    }
  }

  async function turnOn(): Promise<void> {
    await courseManage.getPlatformNumber().catch(ipc.logFailure);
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
    // The carousel may have been turned off, or the class be over, since the server was asked.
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
