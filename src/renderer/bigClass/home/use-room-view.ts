import { computed, onScopeDispose, ref } from 'vue';
import {
  useAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useScreenShareModule,
  useStatusBarModule,
} from '@classroom/store';
import { ScreenShareEnums } from '@classroom/constants';
import { cutOffText } from '@classroom/lesson/cut-off-text';
import { t } from '@foundation/language';
import { SystemInfo } from '@foundation/settings';
import { useClassroom } from '../page';

interface Notice {
  icon: 'error' | 'warning';
  text: string;
  /** To be read whatever the board shows. */
  isUrgent?: boolean;
}

/** The classroom's view for each state of the class. */
export function useRoomView() {
  const { services } = useClassroom();
  const root = useRootStore();
  const share = useScreenShareModule();
  const auth = useAuthModule();
  const self = usePersonalInfoModule();
  const status = useStatusBarModule();

  const isSharing = computed(() => share.getIsSelfScreenSharing);
  return {
    isStaff: computed(() => self.selfIsStaff),
    isSharing,
    isMiniSizeSharing: computed(
      () => isSharing.value && share.getOperateBarStatus === ScreenShareEnums.operateBar.minimize,
    ),
    /** Why the board's tools are off; "" while they are on. */
    disabedTip: computed(() => {
      if (auth.getIsCapture) return t('c_sharingDisabled');
      return auth.getIsMP4 ? t('c_whiteboardCantUse') : '';
    }),
    hasVideoButton: self.selfIsStaff && services.getHiddenVideoGray(),
    /** The connection is lost, or where the class stands for the teaching side. */
    notice: computed((): Notice | undefined => {
      if (status.isCutOff) {
        return { icon: 'error', text: cutOffText(root.inClass), isUrgent: true };
      }
      if (!self.selfIsStaff) return undefined;
      if (root.interactiveStage && root.endTime < 0) {
        return { icon: 'error', text: t('c_courseTimePassedMsg') };
      }
      return !root.inClass && root.endTime > 0
        ? { icon: 'warning', text: t('c_boardNotShareMsg') }
        : undefined;
    }),
    /** Below the board that can be seen; students have no such row. */
    hasNoticeRow: computed(() => self.selfIsStaff && !share.getIsOpenScreenCapture),
  };
}

/** The room keeps its shape in a window that fills the screen; the windows' own sizes have it already. */
export function useRoomFit() {
  const { ipc } = useClassroom();
  const isFitted = ref(!SystemInfo.isMac());
  onScopeDispose(ipc.registerIpcEvent('fullScreen', (isFull) => (isFitted.value = Boolean(isFull))));
  onScopeDispose(ipc.registerIpcEvent('screen-share', (isSharing) => (isFitted.value = !isSharing)));
  return isFitted;
}
