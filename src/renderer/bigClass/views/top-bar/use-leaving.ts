import { onScopeDispose } from 'vue';
import { wait } from '@common/wait';
import { usePersonalInfoModule, useRootStore, useScreenShareModule } from '@classroom/store';
import { t } from '@foundation/language';
import { dismissConfirm, isConfirmed } from '@foundation/ui';
import { useClassroom } from '../../page';
import { CLASS_QUESTION } from './colleagues';

const SHARE_STOP_MS = 1000;

/** Leaves the room without ending the class, by the bar's button or the window's own. */
export function useLeaving(openFinish: () => void, stopScreenShare: () => void) {
  const { services, ipc } = useClassroom();
  const { courseManage, user } = services;
  const root = useRootStore();
  const sharing = useScreenShareModule();

  const leave = () => courseManage.closeBigClass();

  async function askToLeave(): Promise<void> {
    // The close button may be pressed again while the question is open.
    dismissConfirm(CLASS_QUESTION);
    const question = {
      title: t('c_tips'),
      message: t('c_courseNotEndLeaveMsg'),
      confirmType: CLASS_QUESTION,
    };
    if (await isConfirmed(question)) await leave();
  }

  function controlsShare(): boolean {
    return sharing.getIsMultiShare && sharing.getControllerId === usePersonalInfoModule().getSelfUserId;
  }

  async function onlyOutRoom(): Promise<void> {
    if (controlsShare()) {
      stopScreenShare();
      await wait(SHARE_STOP_MS);
    }
    await leave();
  }

  /** The window's close button while the class is guarded. */
  async function answerCloseRequest(): Promise<void> {
    if (root.inClass && sharing.getIsSelfScreenSharing) {
      ipc.sendToTargetWindow('bigClassScreenShareStatusBar', 'passive-exit');
    } else if (!root.inClass) await leave();
    else if (user.isStaff()) openFinish();
    else await askToLeave();
  }
  onScopeDispose(ipc.registerIpcEvent('bigClassClose', () => void answerCloseRequest()));

  return { leave, askToLeave, controlsShare, onlyOutRoom };
}
