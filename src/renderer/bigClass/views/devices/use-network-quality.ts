/*
 * Turns the engine's latency and loss into a grade for the room's connection. Statistics fill the
 * figures, while quality events and the status bar's state decide whether the room counts as
 * offline. The grade leads to a toast when it stays poor, and to figures sent to the status bar of
 * a screen share.
 */
import { computed, onScopeDispose, reactive, ref, watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import { useScreenShareModule, useStatusBarModule } from '@classroom/store';
import { t, type TextKey } from '@foundation/language';
import { toast } from '@foundation/ui';
import { NetworkQuality } from '@platform/av-engine/constants';
import { useClassroom } from '../../page';

export type Grade = 'good' | 'fine' | 'poor' | 'offline';

const PATIENCE_MS = 6000;
const NOTICE_PAUSE_MS = 60_000;

/** One for the page: the indicator itself comes and goes. */
const notices = { lastFineAt: 0, isPaused: false };

/** Latency in milliseconds, loss in percent. */
export function gradeOf(isOnline: boolean, latency: number, loss: number): Grade {
  if (!isOnline) return 'offline';
  // Both values must fit: 80 ms with 15 percent loss is fine, 80 ms with 25 percent is poor.
  if (latency <= 100 && loss <= 10) return 'good';
  return latency <= 300 && loss <= 20 ? 'fine' : 'poor';
}

/** How well the room is connected. */
export function useNetworkQuality() {
  const { services, ipc } = useClassroom();
  const share = useScreenShareModule();
  const statusBar = useStatusBarModule();
  const figures = reactive({ latency: 0, loss: 0, systemCpu: 0 });
  /** The machine can be online and the room out of reach; no statistics come then. */
  const isReached = ref(true);
  const grade = computed(() => {
    const isConnected = !statusBar.isCutOff && isReached.value && statusBar.hasMessages;
    return gradeOf(isConnected, figures.latency, figures.loss);
  });

  function notice(): void {
    if (grade.value === 'good' || grade.value === 'fine') notices.lastFineAt = steadyNow();
    // Only a poor grade warns, once the last good or fine one is more than six seconds old.
    // Offline gives no toast here.
    if (grade.value !== 'poor' || notices.isPaused || steadyNow() - notices.lastFineAt <= PATIENCE_MS) return;
    const isRecorded = services.courseManage.canUseShareRecord();
    const parts: TextKey[] = ['c_networkUnstable', 'c_recordQualityLow', 'c_checkNetwork'];
    if (!isRecorded) parts.splice(1, 1);
    toast.error(parts.map((part) => t(part)).join(','));
    notices.isPaused = true;
    // The six seconds start again after the pause, so a connection that stays poor is reported
    // anew after 66 seconds at the earliest.
    setTimeout(() => Object.assign(notices, { lastFineAt: steadyNow(), isPaused: false }), NOTICE_PAUSE_MS);
  }

  /** The status bar of a share judges by the figures alone. */
  function tellStatusBar(): void {
    if (!share.getIsSelfScreenSharing || !share.getIsOpenScreenCapture) return;
    // The last loss, say 2 percent, would otherwise stand while offline.
    const loss = grade.value === 'offline' ? 100 : figures.loss;
    ipc.sendToTargetWindow('bigClassScreenShareStatusBar', 'on-statistics', { ...figures, loss });
  }
  // Losing the connection may bring no new statistics, so the change of grade must send the
  // figures too.
  watch(grade, tellStatusBar);

  notices.lastFineAt = steadyNow();
  onScopeDispose(
    services.quorvoTrtc.on('onNetworkQuality', ({ localQuality }) => {
      isReached.value = localQuality.quality !== NetworkQuality.Down;
    }),
  );
  onScopeDispose(
    services.quorvoTrtc.on('onStatistics', ({ rtt, upLoss, downLoss, systemCpu }) => {
      Object.assign(figures, { latency: rtt, loss: Math.max(upLoss, downLoss), systemCpu });
      notice();
      tellStatusBar();
    }),
  );
  watch(() => statusBar.getOnline, notice);
  return { figures, grade };
}
