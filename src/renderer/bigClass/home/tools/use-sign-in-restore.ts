/*
 * Brings a running sign-in from the server's record into the tools store, and after a break ends
 * one that is over. The returned function asks the server and passes the answer to `show`. If the
 * sign-in is new here, its count is still 0 and `speaksFor` picks this client, `tellStart` also
 * announces it to the room. The key in the store tells a known sign-in from a new one, and ends
 * the wish to announce once another has taken its place.
 */
import { steadyNow } from '@common/steady-time';
import { ImCustomMsgKinds as Kinds, TOOL_MESSAGES, ToolKindConstants as Tools } from '@classroom/constants';
import { usePersonalInfoModule, useToolsModule } from '@classroom/store';
import { useClassroom } from '../../page';
import { sayUntilHeard } from '../../services/messages/tell-room';
import { useEntryQuestion } from '../../use-entry-question';
import { speaksFor } from './speaks-for';

/** The running sign-in as the server keeps it. */
export function useSignInRestore() {
  const { services } = useClassroom();
  const tools = useToolsModule();
  const self = usePersonalInfoModule();
  const ask = () => services.ToolService.getAttendanceInit(self.getSelfUserId);
  const isShown = (key: string) =>
    tools.attendance.isStart && tools.getToolUniquekey(Tools.ATTENDANCE) === key;

  // Each repeat names the time left at that moment: with `leftTime` 30000 the first, said at once,
  // has `duration` 30, one said 12 s later has 18, and none goes below 0. The end is fixed once,
  // so repeating does not prolong the sign-in.
  function tellStart(key: string, userId: string, leftTime: number): void {
    const endsAt = steadyNow() + leftTime;
    const say = () => {
      const duration = Math.max(0, Math.round((endsAt - steadyNow()) / 1000));
      const data = { action: 'start', key, userId, duration } as const;
      return services.courseManage.sendLessonParamsByIm({ type: Kinds.ATTENDANCE_MSG, data });
    };
    const isHeld = async () => (await ask()).unique_key === key;
    void sayUntilHeard(services, Kinds.ATTENDANCE_MSG, say, { isWanted: () => isShown(key), isHeld });
  }

  return useEntryQuestion({
    ask,
    changedBy: TOOL_MESSAGES[Tools.ATTENDANCE].kinds,
    isContestable: true,
    show(signIn, isReturn) {
      const {
        unique_key: key = '',
        operate_user_id: createUserId = '',
        signin_num: signInCount = 0,
      } = signIn;
      // Once he has signed in, only an older answer still has it for a student.
      if (!signIn.exist || (key && key === tools.attendance.signedKey)) {
        // Only after a break is a sign-in that still runs here ended; otherwise the store stays as
        // it is.
        const hasEnded = isReturn && tools.attendance.isStart;
        if (hasEnded) tools.commit('setAttendanceState', { isStart: false, isEnd: true });
        return;
      }
      // Must be read before the commits below: they store this key and set `isStart`, after which
      // `isShown(key)` would be true in any case.
      const isNew = !isShown(key);
      const leftTime = (signIn.time?.remaining_time ?? 0) * 1000;
      tools.commit('setToolUniqueKey', { key: Tools.ATTENDANCE, value: key });
      tools.commit('setAttendanceState', {
        isOpen: true,
        isReenter: true,
        isStart: true,
        isEnd: false,
        isUsing: true,
        signInCount,
        duration: (signIn.time?.continue_time ?? 0) * 1000,
        leftTime,
        createUserId,
      });
      // Whoever has signed in, and has come back since, would be asked again.
      if (isNew && Number(signInCount) === 0 && speaksFor(createUserId))
        tellStart(key, createUserId, leftTime);
    },
  });
}
