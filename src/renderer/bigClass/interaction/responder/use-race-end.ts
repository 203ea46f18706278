import { useIntervalFn } from '@vueuse/core';
import { computed, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, RESPONDER_SECONDS } from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { leaveTrace } from '@foundation/http';
import { useClassroom } from '../../page';
import type { TeacherRace } from './use-race';

const RESULT_RETRY_MS = 3000;

/** Ends the race for everybody when its time is over or all have pressed: the server knows who was first. */
export function useRaceEnd({ responder, seconds, step, canResponseCount, key }: TeacherRace): void {
  const { courseManage, ToolService } = useClassroom().services;
  const isOver = computed(() => {
    const { responsedCount } = responder.value;
    const haveAll = canResponseCount.value > 0 && responsedCount >= canResponseCount.value;
    return step.value === 'running' && (haveAll || seconds.value >= RESPONDER_SECONDS);
  });

  let isFetching = false;
  async function endResponder(): Promise<void> {
    if (isFetching || step.value !== 'running') return;
    isFetching = true;
    const race = key();
    // Somebody may close it meanwhile, or begin anew, perhaps under the same key.
    const isCurrent = () => isOver.value && key() === race;
    try {
      const { lesson_user_id: userId, username: userName } = await ToolService.getResponderResult();
      if (!isCurrent()) return;
      const data = { action: 'end', userId, userName } as const;
      const isTold = await courseManage.sendLessonParamsByIm({ type: Kinds.SHOW_RESPONDER_MSG, data });
      if (isTold && isCurrent()) {
        useToolsModule().commit('updateResponder', {
          isEnd: true,
          resultUserId: userId,
          resultUserName: userName,
        });
      }
    } catch (error) {
      leaveTrace(error); // Nobody knows for whom the race is over: asked again by the next look.
    } finally {
      isFetching = false;
    }
  }

  watch(isOver, (over) => over && void endResponder());
  useIntervalFn(() => isOver.value && void endResponder(), RESULT_RETRY_MS);
}
