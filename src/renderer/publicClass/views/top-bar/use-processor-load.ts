import { onScopeDispose } from 'vue';
import { t } from '@foundation/language';
import { SystemInfo } from '@foundation/settings';
import { isConfirmed } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { usePublicClassStore, useStatusBarModule } from '../../store';

const SAMPLES = 5;
/** Percent of all cores. */
const HIGHEST_LOAD = 80;

/** Beauty and backgrounds are what a live can best do without when the processor is full. Said once. */
export function useProcessorLoad(): void {
  const { quorvoTrtc, effects } = usePublicClass().services;
  const live = usePublicClassStore();
  // Apple's chips carry the effects beside the processor.
  if (SystemInfo.isAppleSilicon()) return;
  /** The first one still counts the entry into the room. */
  let loads: number[] = [];

  onScopeDispose(
    quorvoTrtc.on('onStatistics', ({ systemCpu }) => {
      // The entry itself is a heavy load, and the device test stands open.
      if (!useStatusBarModule().defaultDeviceTestEnd) return;
      loads = [...loads.slice(-SAMPLES), systemCpu];
      const latest = loads.slice(1);
      const average = latest.reduce((sum, load) => sum + load, 0) / SAMPLES;
      const isFull = latest.length === SAMPLES && average > HIGHEST_LOAD;
      if (!isFull || live.overCpuState || !effects.isUsed) return;
      live.overCpuState = true;
      void isConfirmed({ title: t('l_cupAccounts'), message: t('l_cpuUtilization'), cancelText: '' });
    }),
  );
}
