/*
 * Collects the engine's quality measurements in runs of ten, scores each run, and lowers the
 * definition when the score is too high. Higher numbers mean a worse network. The runs do not
 * overlap, because the list is emptied before the score is judged.
 */
import { onScopeDispose } from 'vue';
import { leaveTrace } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { LOWEST_DEFINITION } from '../../constants/definitions';
import { usePublicClass } from '../../page';
import { usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';

const SAMPLES = 10;
const STILL_FINE = 3;
/**
 * Must be exceeded: a run with five 4s and otherwise 3s scores 5 and changes nothing, while six 4s
 * score 6.
 */
const LARGEST_SCORE = 5;

/** How bad a run of measured qualities was. */
const scoreOf = (qualities: readonly number[]): number =>
  qualities.reduce((sum, quality) => sum + Math.max(0, quality - STILL_FINE), 0);

/** On a network that stays weak the live goes on with a smaller picture. Once: the teacher may choose again. */
export function useWeakNetwork(): void {
  const { quorvoTrtc, definition } = usePublicClass().services;
  const live = usePublicClassStore();
  const room = useRoomModule();
  const bar = useStatusBarModule();
  let qualities: number[] = [];
  let hasSwitched = false;

  async function judge(score: number): Promise<void> {
    const isLarger = room.qualitySwitch && bar.rateModel > LOWEST_DEFINITION;
    if (score <= LARGEST_SCORE || hasSwitched || !live.inClass || !isLarger) return;
    // Set before the await, so that a run finishing meanwhile cannot start a second change. Only
    // an error takes it back.
    hasSwitched = true;
    try {
      if (await definition.change(LOWEST_DEFINITION)) toast.warning(t('l_switchAuto'));
    } catch (error) {
      leaveTrace(error);
      hasSwitched = false;
    }
  }

  onScopeDispose(
    quorvoTrtc.on('onNetworkQuality', (quality) => {
      qualities.push(quality);
      if (qualities.length < SAMPLES) return;
      const score = scoreOf(qualities);
      qualities = [];
      void judge(score);
    }),
  );
}
