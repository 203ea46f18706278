import { useIntervalFn } from '@vueuse/core';
import { onScopeDispose } from 'vue';
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { limitRate } from '@foundation/utilities/rate-limits';
import { useClassroom } from '../../page';

const COUNT_POLL_MS = 8000;
/** A whole class signs in within seconds. */
const LEAST_COUNT_PAUSE_MS = 1000;

/** How many have signed in: each student says so, and the server's number corrects it. */
export function useSignInCount(): () => Promise<void> {
  const { quorvoMsg, ToolService, user } = useClassroom().services;
  const tools = useToolsModule();

  async function correctCount(): Promise<void> {
    const { user_id: ownId = '' } = user.getUserInfo('user_id');
    try {
      const { exist, signin_num: count } = await ToolService.getAttendanceInit(ownId);
      if (exist && count !== undefined) tools.commit('setAttendanceState', { signInCount: count });
    } catch (error) {
      bigClassIpc.consoleLog(error, 'warn');
    }
  }
  useIntervalFn(() => tools.attendance.isStart && void correctCount(), COUNT_POLL_MS);
  const countAgain = limitRate(() => void correctCount(), LEAST_COUNT_PAUSE_MS);
  onScopeDispose(
    quorvoMsg.on(`getCustomMsg-${Kinds.STUDENT_SIGN_IN_MSG}`, () => {
      tools.commit('setAttendanceState', { signInCount: tools.attendance.signInCount + 1 });
      // The server's last count may have held this student already.
      countAgain();
    }),
  );

  return correctCount;
}
