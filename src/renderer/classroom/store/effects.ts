import type { Pinia } from 'pinia';
import { effectScope, watch } from 'vue';
import { saveOpenedAreas } from './business/opened-areas';
import { useToolsModule } from './business/tools';
import { KEPT_LINES, useStudentModule } from './shared/student';

const REWARD_TIP_MS = 3000;
const TRIM_PAUSE_MS = 1500;
const TRIM_PATIENCE_MS = 9500;

/**
 * Timers and storage that follow from the store's state. The class window alone runs them: sub-windows
 * repeat its commits, and would otherwise repeat these as well.
 */
export function runStoreEffects(pinia?: Pinia): () => void {
  const scope = effectScope(true);
  scope.run(() => {
    endRewardTips(useToolsModule(pinia));
    keepOpenedAreas(useToolsModule(pinia));
    trimChat(useStudentModule(pinia));
  });
  return () => scope.stop();
}

function endRewardTips(tools: ReturnType<typeof useToolsModule>): void {
  watch(
    () => tools.reward,
    ({ tipsShow }, _before, onCleanup) => {
      if (!tipsShow) return;
      const timer = setTimeout(() => tools.commit('endRewardTip'), REWARD_TIP_MS);
      onCleanup(() => clearTimeout(timer));
    },
    { flush: 'sync' },
  );
}

function keepOpenedAreas(tools: ReturnType<typeof useToolsModule>): void {
  watch(
    [() => tools.openedStudentList, () => tools.openedDiscussionAreaList],
    ([students, discussion]) => saveOpenedAreas(students, discussion),
    { flush: 'sync' },
  );
}

/**
 * Removes old lines in the first pause between messages, so that no line moves while it is read, and at the latest
 * after `TRIM_PATIENCE_MS`. For a reader who has scrolled up they stay until the next message that comes while he
 * is back at the end.
 */
export function trimChat(chat: ReturnType<typeof useStudentModule>, isReading = () => false): void {
  let burstStart: number | undefined;
  watch(
    () => chat.allMsgList.length,
    (length, _before, onCleanup) => {
      if (length <= KEPT_LINES) return;
      burstStart ??= performance.now();
      const patience = burstStart + TRIM_PATIENCE_MS - performance.now();
      const timer = setTimeout(
        () => {
          burstStart = undefined;
          if (!isReading()) chat.commit('trimMsgLists');
        },
        Math.max(0, Math.min(TRIM_PAUSE_MS, patience)),
      );
      onCleanup(() => clearTimeout(timer));
    },
    { flush: 'sync' },
  );
}
