/*
 * Combines the browser's online state with the engine's connection events into one verdict, which
 * it writes to the status bar store and turns into a grade for display. Statistics from the engine
 * feed the visible figures, and the latest set also goes into a report at a fixed interval. An
 * outage opens a dialog only after a delay, and recovery closes it. Timers and engine
 * subscriptions end with the owning scope.
 */
import { useOnline } from '@vueuse/core';
import { computed, onScopeDispose, reactive, ref, watch } from 'vue';
import { t, type TextKey } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { dismissConfirm, isConfirmed } from '@foundation/ui';
import type { EngineStatistics } from '@platform/av-engine';
import { NetworkQuality, VideoStreamType } from '@platform/av-engine/constants';
import { usePublicClass } from '../../page';
import { useStatusBarModule } from '../../store';

/**
 * An outage that ends within these ten seconds never shows the dialog.
 */
const PATIENCE_MS = 10_000;
const REPORT_MS = 10_000;
const QUESTION = 'live-network';
const BITS = 8;

interface Grade {
  lit: number;
  name: TextKey;
  isPoor?: boolean;
}

/** By the engine's quality; 0 is unknown. */
export const GRADES: readonly Grade[] = [
  { lit: 0, name: 'l_notReach' },
  { lit: 4, name: 'l_fast' },
  { lit: 3, name: 'l_good' },
  { lit: 2, name: 'l_middle' },
  { lit: 2, name: 'l_lower', isPoor: true },
  { lit: 1, name: 'l_bad', isPoor: true },
  { lit: 0, name: 'l_notReach', isPoor: true },
];

/** Kilobytes a second of camera and screen; the small picture beside them counts for nothing. */
export function uploadSpeed({
  localStatisticsArray,
}: Pick<EngineStatistics, 'localStatisticsArray'>): number {
  // Each stream is rounded down before adding: bitrates of 1000 and 500 give 125 + 62 = 187.
  return localStatisticsArray
    .filter(({ streamType }) => streamType !== VideoStreamType.TRTCVideoStreamTypeSmall)
    .reduce((sum, { videoBitrate }) => sum + Math.floor(videoBitrate / BITS), 0);
}

/** How well this client reaches the live. */
export function useNetwork() {
  const { quorvoTrtc, quorvoErrorReport } = usePublicClass().services;
  const bar = useStatusBarModule();
  const isOnline = useOnline();
  /** The machine can be online and the room out of reach. */
  const isConnected = ref(true);
  /** Outside the room the network has nothing to say. */
  const hasLeft = ref(false);
  const quality = ref<number>(NetworkQuality.Unknown);
  const figures = reactive({ loss: 0, systemCpu: 0, speed: 0 });
  // Stays undefined until the first statistics arrive, and the report then goes out without them.
  let latest: EngineStatistics | undefined;

  function measure(measured: number): void {
    quality.value = measured;
    bar.isUnusualNetwork = measured === NetworkQuality.Down;
  }
  const subscriptions = [
    quorvoTrtc.on('onConnectionLost', () => (isConnected.value = false)),
    quorvoTrtc.on('onConnectionRecovery', () => (isConnected.value = true)),
    // A connection that was lost before is not missed any more: another computer may go on with the live.
    quorvoTrtc.on('on-exit-room', () => {
      hasLeft.value = true;
      isConnected.value = true;
      measure(NetworkQuality.Unknown);
    }),
    quorvoTrtc.on('enterRoomSuccess', () => (hasLeft.value = false)),
    quorvoTrtc.on('onNetworkQuality', measure),
    quorvoTrtc.on('onStatistics', (statistics) => {
      latest = statistics;
      const { upLoss, downLoss, systemCpu } = statistics;
      // The worse of the two directions is shown: 2 up and 7 down gives 7.
      Object.assign(figures, { loss: Math.max(upLoss, downLoss), systemCpu, speed: uploadSpeed(statistics) });
    }),
  ];
  const report = setInterval(
    () => publicClassReport({ typeName: 'network_active', stasis: latest, content: '每十秒上报一次' }),
    REPORT_MS,
  );

  let patience: ReturnType<typeof setTimeout> | undefined;
  function tellOffline(): void {
    const title = t('l_networkErrorToast');
    // The tag in `confirmType` is what lets the watcher dismiss this very dialog later.
    void isConfirmed({ title, confirmText: t('c_iKnow'), cancelText: '', confirmType: QUESTION });
  }
  watch(
    () => isOnline.value && isConnected.value,
    (isReached, wasReached) => {
      bar.online = isReached;
      // On the immediate first run `wasReached` is undefined, so starting online is not reported
      // as a reconnection.
      if (isReached && wasReached === false) quorvoErrorReport.report({ api_url: 'network-reconnect' });
      // Cleared on each change, so that a recovery cancels the pending dialog and no second timer
      // runs beside the first.
      clearTimeout(patience);
      if (isReached) dismissConfirm(QUESTION);
      else patience = setTimeout(tellOffline, PATIENCE_MS);
    },
    { immediate: true },
  );

  onScopeDispose(() => {
    subscriptions.forEach((end) => end());
    clearInterval(report);
    clearTimeout(patience);
  });

  // Offline overrides the measured quality, which may be left from before the loss. A quality
  // outside the table falls back to the unknown grade.
  const grade = computed(() => GRADES[bar.online ? quality.value : NetworkQuality.Down] ?? GRADES[0]!);
  return { figures, grade, hasLeft };
}
