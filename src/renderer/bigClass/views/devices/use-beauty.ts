/*
 * Lets the user try beauty settings on the running engine: changes reach it immediately, saving
 * stores them, and cancelling sends it the values from the start.
 */
import { reactive } from 'vue';
import { useRootStore } from '@classroom/store';
import { useClassroom } from '../../page';
import { readBeauty, storeBeauty, type BeautySetting } from '../../services/trtc/video-settings';

const USUAL: BeautySetting = {
  openBeauty: false,
  beautyStyle: 'TRTCBeautyStyleSmooth',
  beauty: 5,
  white: 5,
};

/** Every change shows at once; only saving keeps it. */
export function useBeauty() {
  const { quorvoTrtc } = useClassroom().services;
  const root = useRootStore();
  const setting = reactive({ ...USUAL, ...readBeauty() });
  // A plain copy from before the first edit. The reactive object changes with the controls, so
  // cancel would have nothing to go back to.
  const before = { ...setting };

  function apply({ openBeauty, beautyStyle, beauty, white }: BeautySetting): void {
    if (openBeauty) quorvoTrtc.setBeautyStyle(beautyStyle, beauty, white);
    else quorvoTrtc.setBeautyStyle('TRTCBeautyStyleNature', 0, 0);
  }

  /** Choosing a style or a level wants beauty on. */
  function refine(): void {
    setting.openBeauty = true;
    apply(setting);
  }

  const close = () => root.commit('IS_SHOW_BEAUTY', false);

  function cancel(): void {
    apply(before);
    close();
  }

  function save(): void {
    storeBeauty({ ...setting });
    close();
  }

  return { setting, toggle: () => apply(setting), refine, cancel, save };
}
