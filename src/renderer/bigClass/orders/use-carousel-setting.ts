import { wait } from '@common/wait';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useClassGlobalModule, usePersonalInfoModule, type Carousel } from '@classroom/store';
import { keepStored } from '../keep-stored';
import { useClassroom } from '../page';
import { turnsOf } from './podium-services';

const USUAL_SECONDS = 30;
const LONGEST_WAIT_MS = 3000;

export type Setting = { isOpenCarousel: unknown; carouselMode: unknown; seconds: unknown };

const toCarousel = ({ isOpenCarousel, carouselMode, seconds }: Setting): Carousel => ({
  isOpenCarousel: Boolean(Number(isOpenCarousel)),
  carouselMode: Number(carouselMode) as Carousel['carouselMode'],
  // A timer takes anything else for "at once".
  seconds: Number(seconds) >= 1 ? Number(seconds) : USUAL_SECONDS,
});

/** How the students' turns are set: here, at the server, and at the others. */
export function useCarouselSetting() {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, ToolService } = services;
  const classGlobal = useClassGlobalModule();
  const self = usePersonalInfoModule();
  /** Own changes that the server may not know yet. */
  let unsaved = 0;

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
      .catch(ipc.logFailure)
      .finally(() => (unsaved -= 1));
    await Promise.race([saving, wait(LONGEST_WAIT_MS)]);
  }

  return {
    keep: (setting: Setting) => classGlobal.commit('SYNC_CAROUSEL_STATE', toCarousel(setting)),
    isUnsaved: () => unsaved > 0,
    _syncCarouselState,
    _setRotationSetting,
  };
}
