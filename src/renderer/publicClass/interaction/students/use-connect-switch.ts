/*
 * Lets a teacher open or close the students' applications for a connection. A toggle first passes
 * the checks and questions of mayChange; then change sends the opposite state to the server,
 * brings the room store up to date, tells the teacher and posts a tip to the chat. The busy flag
 * lies outside the composable, so all its users share it.
 */
import { ref } from 'vue';
import { ChatKind } from '@common/live-messages';
import { carryOut, failureText, leaveTrace } from '@foundation/http';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { connectCommands } from '../../services/api';
import { useMeetingListModule, useMulTeachersModule, useRoomModule } from '../../store';
import { tellNotOnStage } from '../../views/stage/use-stage-notices';
import { studentText } from './texts';

/** One change at a time, wherever the switch stands. */
const isBusy = ref(false);

/** Whether students may apply for a connection. */
export function useConnectSwitch() {
  const { run, quorvoTim, quorvoErrorReport, sensorsLogService } = usePublicClass().services;
  const room = useRoomModule();

  const readState = async () => (await connectCommands.getConnectSwitch()).state !== 0;

  /** The teacher is told why not. */
  async function mayChange(isOpen: boolean): Promise<boolean> {
    // Only opening needs the live to be on air; closing is possible at other times too.
    if (!isOpen && !(await run.untilOnAir())) {
      void isConfirmed({ title: t('l_wheatAfterBroadcasting'), confirmText: t('c_iKnow'), cancelText: '' });
      return false;
    }
    // Off stage a teacher may still close the switch, but not open it, and at a round table he may
    // do neither.
    if (!useMulTeachersModule().onStage && (room.isRoundTable || !isOpen)) {
      tellNotOnStage();
      return false;
    }
    if (!isOpen || useMeetingListModule().applyCount === 0) return true;
    return isConfirmed({ title: studentText('closeQuestion'), message: studentText('closeEffect') });
  }

  async function change(state: 0 | 1): Promise<void> {
    // Turns true if a switch message arrives during the request; the store is then left as it is,
    // because the answer may be outdated.
    let isTold = false;
    // Listening starts before the request, so that no message in between is missed, and stops on
    // failure too.
    const endListening = quorvoTim.once('connect_switch', () => (isTold = true));
    const answer = await carryOut(
      () => connectCommands.setConnectSwitch(state),
      async () => ((await readState()) === Boolean(state) ? { state } : undefined),
    ).finally(endListening);
    quorvoErrorReport.report({ api_url: 'setConnectSwitch', api_msg: { res: answer, type: 'meeting' } });
    // Taken from the answer and not from the request, so toast and tip tell what the server has
    // set.
    const isOpen = answer.state !== 0;
    // A message from the server may be newer than its answer.
    if (!isTold) room.openStuMeeting = isOpen;
    if (isOpen) toast.success(t('l_studentOpen'));
    else toast.warning(t('l_studentClose'));
    sensorsLogService.click(state ? '连麦开关-开启' : '连麦开关-关闭', { cmm2: String(state) });
    const content = t(isOpen ? 'l_meetingOpenTip' : 'l_meetingCloseTip');
    // Only a courtesy: the server tells everybody of the switch itself.
    quorvoTim.sendNormalIm({ content, content_type: ChatKind.tip, send_area: 0 }).catch(leaveTrace);
  }

  async function toggle(): Promise<void> {
    if (isBusy.value) return;
    // Set before the first await, so a second press finds it at once; it stays set while the
    // teacher is being asked.
    isBusy.value = true;
    try {
      // Another teacher may switch it while this one is being asked.
      const isOpen = room.openStuMeeting;
      if (await mayChange(isOpen)) await change(isOpen ? 0 : 1);
    } catch (error) {
      quorvoErrorReport.report({
        api_url: 'setConnectSwitch',
        api_msg: { err: String(error), type: 'meeting' },
      });
      toast.error(studentText('notSwitched', { reason: failureText(error) }));
    } finally {
      isBusy.value = false;
    }
  }

  return { isBusy, toggle };
}
