import { onScopeDispose } from 'vue';
import { SwitchStatus } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareModule, type SourceKind } from '@classroom/store';
import { insist } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { sendOrder } from '../share-messages';
import type { useOwnShare } from './use-own-share';
import type { useSourcePicker } from './use-source-picker';

export interface TurnParts {
  picker: ReturnType<typeof useSourcePicker>;
  own: ReturnType<typeof useOwnShare>;
}

/** The question to a student before his screen is watched in a share of several, and his answer. */
export function useOwnTurn({ picker, own }: TurnParts) {
  const { services, ipc } = useClassroom();
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();
  const isOwnTurn = () =>
    share.getIsMultiShare &&
    Boolean(share.getCurrentSharingUserId) &&
    share.getCurrentSharingUserId === self.getSelfUserId;

  const ask = () => picker.showScreenCaptureDialog('multi', 'MultiShare');

  /** A refusal goes to the leader alone, any other answer to the whole room. */
  function respond(status: SwitchStatus = SwitchStatus.fulfilled, kind: SourceKind = 'screen'): void {
    const isAgreed = status === SwitchStatus.fulfilled;
    const content = {
      puppetId: self.getSelfUserId,
      selectTabType: kind,
      isAllowControl: isAgreed && kind === 'screen' && ipc.canBeControlled(),
      currentSwitchStatus: isAgreed ? SwitchStatus.fulfilled : SwitchStatus.pending,
      newCurrentSwitchStatus: status,
    };
    const isForController = status === SwitchStatus.disagree;
    sendOrder(services, { action: 'response', content }, isForController ? share.getControllerId : undefined);
  }

  /** The user has chosen: either it is his turn, or he waits for it. */
  async function confirm(): Promise<void> {
    picker.hide();
    // The share has ended while the user chose.
    if (!share.getIsMultiShare) return;
    share.commit('setFirstConfirm', true);
    if (!isOwnTurn()) {
      toast.info(t('c_waitTeacherWatch'));
      return;
    }
    const kind = await own.capture(picker.choice());
    if (!isOwnTurn()) own.stop();
    else if (kind) respond(SwitchStatus.fulfilled, kind);
    else if (!own.isRunning()) ask();
  }

  function refuse(): void {
    if (own.isRunning()) return;
    share.commit('setFirstConfirm', false);
    if (isOwnTurn()) respond(SwitchStatus.disagree);
  }

  /** The user ends his share; the class goes on with the next. */
  function quitTurn(): void {
    own.stop();
    picker.forget();
    share.commit('setFirstConfirm', null);
    respond(SwitchStatus.quit, share.currentScreenSharingUser.selectTabType);
  }

  async function takeTurn(): Promise<void> {
    const { multiShareFirstConfirm: hasAgreed } = share;
    if (hasAgreed === false) respond(SwitchStatus.disagree);
    else if (hasAgreed && (await picker.isStillThere())) await confirm();
    else ask();
  }

  /** Captures nothing more, and the next turn begins with a new choice. */
  function endTurn(): void {
    if (own.isRunning()) own.closeStatusBar();
    own.stop();
    picker.hide();
    picker.forget();
  }

  /** An answer without a connection has reached nobody, and the class would wait for it. */
  async function repeatAnswer(): Promise<void> {
    const isDue = () => isOwnTurn() && !own.isRunning();
    if (!isDue()) return;
    // The class can have gone on to the next student.
    const { puppet_id: userId } = await services.ToolService.getMultiScreenShareDetail();
    if (!isDue() || userId !== self.getSelfUserId) return;
    const { getCurrentSwitchStatus: status, multiShareFirstConfirm: hasAgreed } = share;
    if (status === SwitchStatus.fulfilled) quitTurn();
    else if (status === SwitchStatus.pending && hasAgreed === false) refuse();
  }
  const stopListening = services.quorvoTim.on('connection', (isConnected) => {
    if (isConnected) insist(repeatAnswer).catch(ipc.logFailure);
  });
  onScopeDispose(stopListening);

  return { isOwnTurn, ask, takeTurn, confirm, refuse, quitTurn, endTurn };
}
