/*
 * Starts and ends the sign-in of a class. A start registers it with the server, sets it in use,
 * tells the room and then changes the shared tools store; if a step after the registration fails,
 * the server's state is put back and the room is told of an end. An end goes to the server first,
 * then to the store and the room. `isBusy` keeps the two from overlapping, and keys taken before a
 * request show afterwards whether another sign-in has replaced this one.
 */
import { computed, onScopeDispose, ref } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools, ToolStates } from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { carryOut, failureText, untilAccepted } from '@foundation/http';
import { t } from '@foundation/language';
import { dismissConfirm, isConfirmed, toast } from '@foundation/ui';
import { keepStored } from '../../keep-stored';
import { useClassroom } from '../../page';
import { tellRoom } from '../../services/messages/tell-room';
import { tellSilence } from '../../tell-silence';
import { useToolClose } from '../../tool-window/tool-closing';
import { beginTool } from '../begin-tool';

const { IN_USE, ENDED } = ToolStates;
/**
 * Names the question, so that it can be dismissed from outside while it is open.
 */
export const END_QUESTION = 'end-sign-in';

/** A second request changes nothing more. */
const untilKnown = <Answer>(send: () => Promise<Answer>) => carryOut(send, send, tellSilence);

/** Begins and ends a sign-in, for the server and for the class. */
export function useSignInOrders() {
  const { services } = useClassroom();
  const { courseManage, ToolService, user } = services;
  const { checkToolAuth } = useToolClose();
  const tools = useToolsModule();
  const state = computed(() => tools.getAttendanceState);
  const isBusy = ref(false);
  // In milliseconds; 0 means that no time has been chosen yet.
  const duration = ref(0);

  const ownId = () => user.getUserInfo('user_id').user_id ?? '';
  const key = () => tools.getToolUniquekey(Tools.ATTENDANCE) ?? '';
  /** Only who began it may end it early. */
  const isCreator = computed(() => !state.value.createUserId || state.value.createUserId === ownId());

  async function handleStart(): Promise<void> {
    if (duration.value === 0) {
      toast.warning(t('l_selectAttendanceTime'));
      return;
    }
    if (isBusy.value) return;
    isBusy.value = true;
    try {
      await launch(duration.value);
    } catch (refusal) {
      toast.error(failureText(refusal));
    } finally {
      isBusy.value = false;
    }
  }

  async function launch(time: number): Promise<void> {
    const token = await checkToolAuth(Tools.ATTENDANCE);
    if (!token) return;
    // The server and the room get seconds, the store here keeps milliseconds: 30000 is sent as 30.
    const seconds = time / 1000;
    const { unique_key: newKey } = await untilKnown(() =>
      ToolService.addTool(Tools.ATTENDANCE, seconds, token),
    );
    // Means the new sign-in unless another key is given, as when a colleague's is set in use
    // again.
    const setState = (state: typeof IN_USE | typeof ENDED, of = newKey) =>
      ToolService.updateToolState(Tools.ATTENDANCE, state, of);
    const data = { action: 'start', key: newKey, userId: ownId(), duration: seconds } as const;
    try {
      await untilKnown(() => setState(IN_USE));
      const isTold = await courseManage.sendLessonParamsByIm({ type: Kinds.ATTENDANCE_MSG, data });
      if (!isTold) throw new Error(t('l_startAttendanceFail'));
    } catch (failure) {
      // The server has one sign-in at a time: this one has taken the place of a colleague's, which goes on.
      const isOthersRunning = () => state.value.isStart && key() !== newKey;
      // Decided anew at each try, since a colleague's sign-in may begin or end between two of
      // them.
      const giveBack = () => (isOthersRunning() ? setState(IN_USE, key()) : setState(ENDED));
      // Not awaited: the teacher learns of the failure at once, while storing goes on behind it.
      // The room is told after the server has accepted the state.
      void keepStored(giveBack).then((isStored) => isStored && tellRetreat(newKey, token));
      throw failure;
    }
    beginTool(Tools.ATTENDANCE, ownId(), state.value.isStart, {
      // Repeats stop once another sign-in is held here, whose place this one would take.
      store: () => void keepStored(() => setState(IN_USE), { isWanted: () => key() === newKey }),
      withdraw: () => void keepStored(() => setState(ENDED)),
      apply() {
        tools.commit('setToolUniqueKey', { key: Tools.ATTENDANCE, value: newKey });
        tools.commit('setAttendanceState', {
          // The window may have been closed meanwhile.
          isOpen: true,
          isStart: true,
          isEnd: false,
          signInCount: 0,
          duration: time,
          leftTime: time,
          createUserId: ownId(),
        });
      },
    });
  }

  /** The room was never told of the sign-in, but whoever has come back since has it from the server. */
  function tellRetreat(ended: string, token: string): void {
    const isOwn = () => key() === ended;
    // `launch` failed before it could apply anything, so this key got here by another way, and
    // what is shown has to end too.
    if (isOwn() && state.value.isStart) tools.commit('setAttendanceState', { isEnd: true });
    const data = { action: 'end', userId: ownId(), token, autoEnd: false } as const;
    // Asked before the message is repeated: a new press, or another sign-in that has started,
    // makes this end unwanted.
    const isWanted = () => !isBusy.value && (isOwn() || !state.value.isStart);
    void tellRoom(services, { type: Kinds.ATTENDANCE_MSG, data }, { isWanted, isHeld: isNoneRunning });
  }

  /** The end names no sign-in: it would end the next one as well. */
  const isNoneRunning = async () => !(await ToolService.getAttendanceInit(ownId())).exist;

  async function handleEnd(autoEnd: boolean): Promise<void> {
    if (state.value.isEnd || isBusy.value) return;
    // When the time runs out, a colleague's client ends the sign-in just for itself. The creator's
    // client tells the server and the room.
    if (autoEnd && !isCreator.value) {
      tools.commit('setAttendanceState', { isEnd: true });
      return;
    }
    isBusy.value = true;
    try {
      const token = await checkToolAuth(Tools.ATTENDANCE);
      if (!token) return;
      // Held from before the request: afterwards `key()` may name the next sign-in, which must not
      // be ended by this answer.
      const ended = key();
      const end = () => ToolService.updateToolState(Tools.ATTENDANCE, ENDED, ended);
      // What has ended can't be refused any more.
      await carryOut(end, async () => (await untilAccepted(isNoneRunning)) || end(), tellSilence);
      // A colleague may have begun the next one meanwhile.
      if (key() !== ended) return;
      tools.commit('setAttendanceState', { isEnd: true });
      const data = { action: 'end', userId: ownId(), token, autoEnd } as const;
      const isWanted = () => key() === ended;
      // Not awaited, so the buttons are free again while the message may still be repeated.
      void tellRoom(services, { type: Kinds.ATTENDANCE_MSG, data }, { isWanted, isHeld: isNoneRunning });
    } catch (refusal) {
      // `isEnd` is still false after a refused request, so the end can be tried again.
      toast.warning(failureText(refusal));
    } finally {
      isBusy.value = false;
    }
  }

  async function handleStop(): Promise<void> {
    const question = {
      confirmType: END_QUESTION,
      type: 'warning',
      title: t('l_earlyEndAttendance'),
      confirmText: t('sure'),
      width: 480,
      buttonRightDown: true,
      isShadowClose: false,
    };
    // A colleague who did not begin the sign-in isn't even asked.
    if (isCreator.value && (await isConfirmed(question))) await handleEnd(false);
  }
  // The question must not outlast the window that asked it.
  onScopeDispose(() => dismissConfirm(END_QUESTION));

  return { state, isBusy, isCreator, duration, key, handleStart, handleEnd, handleStop };
}
