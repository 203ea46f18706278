import type { GuideStep } from '@foundation/ui';

/** In this order; what isn't in the room right now is passed over. */
const LIVE_STEPS: readonly GuideStep[] = [
  {
    // The own picture stands on the stage where the room has no preview of it.
    area: '.own-preview, .stage-tile.own',
    msg: 'l_rookieDavivStep1',
    tipsDirection: 'left',
    icons: ['camera', 'mic', 'beauty'],
  },
  {
    area: '.places > .modes',
    msg: 'l_rookieDavivStep2',
    tipsDirection: 'right',
    icons: ['courseware', 'share-map'],
  },
  { area: '.live-tools', msg: 'l_rookieDavivStep3', tipsDirection: 'right', icons: ['tool-map'] },
  {
    area: '.modes > [data-mode="course"]',
    msg: 'l_rookieDavivStep4',
    tipsDirection: 'right',
    icons: ['courseware'],
  },
  { area: '.places > .column', msg: 'l_rookieDavivStep6', tipsDirection: 'left', icons: ['dialogue-map'] },
  { area: '.share-and-settings', msg: 'l_rookieDavivStep5', tipsDirection: 'bottom', icons: ['setting'] },
  { area: '.live-button', msg: 'l_rookieDavivStep7', tipsDirection: 'bottom', icons: ['play_video'] },
];

/** The steps whose area can be seen. */
export const stepsInRoom = (): GuideStep[] =>
  LIVE_STEPS.filter(({ area }) => document.querySelector<HTMLElement>(area)?.offsetWidth);
