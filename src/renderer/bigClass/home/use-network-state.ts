/*
 * Feeds the status bar store from three separate signals: the browser's online and offline events,
 * the engine's connection to the room, and the two message services. Losses of the room are
 * reported late and recoveries at once, so short breaks stay invisible. A user without staff
 * rights whose multi-share is running is also asked whether to leave when the browser goes
 * offline. Listeners and timers end with the scope of the caller.
 */
import { onScopeDispose } from 'vue';
import { usePersonalInfoModule, useScreenShareModule, useStatusBarModule } from '@classroom/store';
import { t } from '@foundation/language';
import { dismissConfirm, isConfirmed, useWindowEvent } from '@foundation/ui';
import type { AvEngineEvents } from '@platform/av-engine';
import { useClassroom } from '../page';

const OFFLINE_CONFIRM = 'offlineConfirm';
const CONFIRM_DELAY_MS = 2000;
/** Nobody notices a shorter break. */
const SHORTEST_BREAK_MS = 1500;

/** Whether the room can be reached, which the machine's own network doesn't tell. */
function useRoomReach(): void {
  const { quorvoTrtc, quorvoTim, quorvoMsg } = useClassroom().services;
  const { commit } = useStatusBarModule();
  const engine = quorvoTrtc.rtcCloud;
  let timer: ReturnType<typeof setTimeout> | undefined;

  // Each signal replaces the pending one. A loss at 0 ms with a recovery at 1000 ms cancels the
  // timer due at 1500 ms, so the store hears only `true`.
  function follow(isReached: boolean): void {
    clearTimeout(timer);
    if (isReached) commit('setRoomReached', true);
    else timer = setTimeout(() => commit('setRoomReached', false), SHORTEST_BREAK_MS);
  }
  const lose = () => follow(false);
  const recover = () => follow(true);
  // A negative result is a failed entry and counts like a lost connection.
  const enter = (result: AvEngineEvents['onEnterRoom'][0]) => follow(result >= 0);
  engine.on('onConnectionLost', lose);
  engine.on('onConnectionRecovery', recover);
  engine.on('onEnterRoom', enter);

  const subscriptions = [
    quorvoTim.on('connection', (isConnected) => commit('setHasMessages', isConnected)),
    quorvoMsg.on('txim-init', (hasEntered) => commit('setHasMessages', hasEntered)),
  ];
  // `off` needs the very functions given to `on`, hence the named handlers above.
  onScopeDispose(() => {
    clearTimeout(timer);
    engine.off('onConnectionLost', lose);
    engine.off('onConnectionRecovery', recover);
    engine.off('onEnterRoom', enter);
    subscriptions.forEach((stop) => stop());
  });
}

/** Tells the user that the network is gone, in the way that fits what he is doing. */
export function useNetworkState(): void {
  const { services } = useClassroom();
  useRoomReach();
  const status = useStatusBarModule();
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();
  let timer: ReturnType<typeof setTimeout> | undefined;

  useWindowEvent('online', () => {
    status.commit('setOnline', true);
    // Within the two seconds this stops the question from appearing; later, dismissing it closes
    // the open one.
    clearTimeout(timer);
    dismissConfirm(OFFLINE_CONFIRM);
  });
  useWindowEvent('offline', () => {
    status.commit('setOnline', false);
    const isSharer = share.getIsMultiShare && share.getCurrentSharingUserId === self.getSelfUserId;
    // The bar of the own share says so itself.
    if (!share.getIsSelfScreenSharing && isSharer && !self.selfIsStaff) askToLeave();
  });

  function askToLeave(): void {
    clearTimeout(timer);
    // The confirm type is also a class of the dialog, so a second break doesn't stack another
    // question on an open one.
    if (document.querySelector(`.${OFFLINE_CONFIRM}`)) return;
    timer = setTimeout(async () => {
      const question = { title: t('c_networkBreak'), type: 'error', confirmText: t('sure') };
      const mayLeave = await isConfirmed({ ...question, confirmType: OFFLINE_CONFIRM, isShadowClose: false });
      if (mayLeave) await services.courseManage.closeBigClass();
    }, CONFIRM_DELAY_MS);
  }
  onScopeDispose(() => clearTimeout(timer));
}
