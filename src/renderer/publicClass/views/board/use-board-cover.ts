/*
 * Works out what covers the board while it can't be used, and which button leads out. Three checks
 * run in a fixed order: the connection, then whether something is shown, then whether the page
 * loaded; the first one that returns a cover wins. The result is computed, so it follows the
 * stores and the board service by itself. Beside it, a listener retries what failed once the
 * network is back, and a watcher announces a regained connection.
 */
import { useEventListener } from '@vueuse/core';
import { computed, watch } from 'vue';
import type { IconName } from '@foundation/icons';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { BoardStates } from '../../constants/streams';
import { usePublicClass } from '../../page';
import {
  filterDaviv,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../../store';
import { boardText } from './texts';
import { useStartButton } from './use-start-button';

/**
 * The kind picks the icon and decides whether the action may be withheld; without an action the
 * cover is text alone.
 */
interface Cover {
  text: string;
  kind: 'waiting' | 'failed' | 'empty';
  action?: { text: string; isUnderWay?: boolean; run: () => void };
}

/** The cover in the board's place while the board can't be seen, and the way out of it. */
export function useBoardCover(addCourseware: () => void) {
  const { services } = usePublicClass();
  const bar = useStatusBarModule();
  const room = useRoomModule();
  const live = usePublicClassStore();
  const teachers = useMulTeachersModule();
  const start = useStartButton();
  const { shown } = services.board;
  const isCourse = computed(() => bar.uiMode === 'course');
  const service = computed(() => filterDaviv(t(isCourse.value ? 'l_courseService' : 'l_boardService')));

  function whileNotReady(): Cover | undefined {
    if (bar.boardState === BoardStates.success) return undefined;
    if (bar.boardState === BoardStates.fail) {
      const text = boardText('boardFailed', { service: service.value });
      return { kind: 'failed', text, action: { text: t('retry'), run: () => void services.board.retry() } };
    }
    // Whatever is neither success nor fail counts as waiting; the retry state changes just the
    // wording.
    const isRetry = bar.boardState === BoardStates.retry;
    return { kind: 'waiting', text: service.value + t(isRetry ? 'l_courseRetry' : 'l_serviceRetrying') };
  }

  function whileNothingIsShown(): Cover | undefined {
    if (!isCourse.value) {
      const isShown = room.isRoundTable ? teachers.whiteboardActive : teachers.useBoardIsMe;
      if (isShown) return undefined;
      // Reading start.value here keeps the cover in step with the button's isUnderWay.
      return { kind: 'empty', text: t('l_noDemonstratingDrawBoard'), action: start.value };
    }
    if (live.coursewareActive) return undefined;
    // Documents that are listed but not shown offer a start; an empty list offers to add one.
    if (live.coursewareListUsing.length > 0)
      return { kind: 'empty', text: filterDaviv(t('l_noDemonstratingCourseware')), action: start.value };
    const add = { text: filterDaviv(t('l_addCourseware')), run: addCourseware };
    return { kind: 'empty', text: filterDaviv(t('l_noCourseware')), action: add };
  }

  const reload = () => services.board.refresh('on_page_reload');
  function whilePageFails(): Cover | undefined {
    if (shown.state !== 'failed') return undefined;
    return {
      kind: 'failed',
      text: filterDaviv(boardText('pageFailed')),
      action: { text: t('retry'), run: reload },
    };
  }
  // A connection still waiting is left alone; a failed page is reloaded only when the board itself
  // hasn't failed.
  useEventListener(window, 'online', () => {
    if (bar.boardState === BoardStates.fail) void services.board.retry();
    else if (shown.state === 'failed') reload();
  });

  watch(
    () => bar.boardState,
    (now, before) => {
      // The first connection passes silently, since its state before wasn't retry.
      const isBack = now === BoardStates.success && before === BoardStates.retry;
      if (isBack && bar.uiMode !== 'camera') toast.success(service.value + t('l_courseHasConnect'));
    },
  );

  return computed(() => {
    const cover = whileNotReady() ?? whileNothingIsShown() ?? whilePageFails();
    if (!cover) return undefined;
    const icon: IconName = isCourse.value ? 'courseware' : 'board';
    // Without a place on stage at a round table an empty cover loses its button, while a failed
    // one keeps its retry.
    const isForbidden = cover.kind === 'empty' && teachers.noStageInRoundTable;
    return {
      ...cover,
      icon: cover.kind === 'failed' ? 'warning' : icon,
      action: isForbidden ? undefined : cover.action,
    };
  });
}
