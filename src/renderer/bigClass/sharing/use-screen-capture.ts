import { promiseTimeout } from '@vueuse/core';
import { onScopeDispose, watch, type Ref } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useAuthModule,
  usePersonalInfoModule,
  useScreenShareMemberModule,
  useScreenShareModule,
  useStatusBarModule,
  useUsersModule,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { failureText, leaveTrace, untilAccepted } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';
import { useMultiShare } from './in-turn/use-multi-share';
import { useOwnShare } from './own-screen/use-own-share';
import { useOwnTurn } from './own-screen/use-own-turn';
import { useRemoteHelp } from './use-remote-help';
import { useRestoredShare } from './use-restored-share';
import { useShareSelection } from './in-turn/use-share-selection';
import { useSourcePicker, type ShareMode } from './own-screen/use-source-picker';
import { useWatching } from './use-watching';

const RECORDS_WRITTEN_MS = 1000;

interface CaptureEvents {
  startScreenCapture(mode: ShareMode): void;
  stopScreenCapture(): void;
  showHelper(): void;
  shareFailedTip(): void;
  preHandle(types: string[]): void;
}

/** The shares of a class: one's own to everybody, and those of students that a teacher looks through. */
export function useScreenCapture(picture: Ref<HTMLElement | null>, events: CaptureEvents) {
  const { services, ipc } = useClassroom();
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();

  const picker = useSourcePicker({ ...events, onChosen: confirm, onRejected: () => turn.refuse() });
  const own = useOwnShare(events);
  const selection = useShareSelection();
  const turn = useOwnTurn({ picker, own });
  const { leave } = useMultiShare({ picker, own, turn, selection });
  useRestoredShare({ own, turn, leave });
  const watching = useWatching(picture, {
    keepsOwn: holdsRecord,
    begin() {
      picker.hide();
      if (own.isRunning()) own.closeStatusBar();
      own.stop();
    },
    end: () => events.stopScreenCapture(),
  });
  const { mayHelp } = useRemoteHelp(picture);

  function confirm(mode: ShareMode): void {
    if (!picker.choice()) toast.error(t('chooseScreenShare'));
    else if (!useStatusBarModule().getOnline) toast.error(t('c_networkError'));
    else if (mode === 'multi') void turn.confirm();
    else void startSingle();
  }

  /**
   * Two members can share at once, after a disconnect or when they begin at the same moment: the one in the
   * server's record goes on. It is asked when both have written theirs.
   */
  async function holdsRecord(): Promise<boolean> {
    try {
      await promiseTimeout(RECORDS_WRITTEN_MS);
      const { controller_id: holder } = await services.ToolService.getSingleScreenShareDetail();
      return holder === self.getSelfUserId;
    } catch (error) {
      leaveTrace(error);
      return true;
    }
  }

  /** A page that was closed in the middle of its share has left its record, and nobody else could share. */
  async function forgetOldShare(): Promise<void> {
    const { controller_id: holder } = await services.ToolService.getSingleScreenShareDetail();
    if (holder === self.getSelfUserId) await own.recordSingleEnd();
  }
  if (self.selfIsStaff) untilAccepted(forgetOldShare).catch(ipc.logFailure);

  let isStarting = false;

  /** Only one member can share at a time: the server's record says who was first. */
  async function startSingle(): Promise<void> {
    // "Confirm" was pressed twice.
    if (isStarting) return;
    isStarting = true;
    let holder: string;
    try {
      holder = (await services.ToolService.getSingleScreenShareDetail()).controller_id;
    } catch (refusal) {
      toast.error(failureText(refusal));
      return;
    } finally {
      isStarting = false;
    }
    picker.hide();
    const ownId = self.getSelfUserId;
    const isTaken = (userId: string) =>
      userId !== ownId && findMember(useUsersModule().users, userId)?.is_online;
    if (isTaken(holder)) {
      useScreenShareMemberModule().commit('setPanelState', false);
      return;
    }
    const kind = await own.capture(picker.choice());
    if (!kind) return;
    if (isTaken(share.getCurrentSharingUserId) || share.getIsMultiShare) {
      own.stop();
      return;
    }
    share.commit('setScreenSharingType', 'single');
    share.commit('updateCurrentSharingUserId', ownId);
    own.begin('single', kind);
    own.recordSingle();
  }

  /** The status bar has ended the share, and the room is back. */
  const stopListening = ipc.registerIpcEvent('quit-screen-share', () => {
    if (turn.isOwnTurn() && own.isRunning()) turn.quitTurn();
    else own.stop();
  });
  onScopeDispose(stopListening);

  /** This machine lists no screen, and its user has given up: the class needn't wait for him. */
  function giveUp(): void {
    if (turn.isOwnTurn()) turn.refuse();
  }

  /** The leader of a share of several ends it for all. Without him each client ends it by itself. */
  function sendQuitShareIm(): void {
    if (selection.leads()) selection.end();
    else if (share.getIsMultiShare) leave();
  }

  // Board tools and music pause while a screen stands in the board's place.
  watch(
    () => self.selfIsStaff && share.getIsOpenScreenCapture,
    (status) => useAuthModule().commit('setAuthObj', { type: Kinds.SCREEN_CAPTURE_AUTH, status }),
  );

  return {
    ...watching,
    mayHelp,
    selection,
    showScreenCaptureDialog: picker.showScreenCaptureDialog,
    _hideDialog: picker.hide,
    sendQuitShareIm,
    giveUp,
  };
}
