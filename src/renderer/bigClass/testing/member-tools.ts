/*
 * Drives the interaction tools of one member through the rules their composables return, with no
 * window drawn. `press` starts a tool or ends it when it runs, `reply` answers it, and `running`
 * tells from the stores what this member sees of each tool. `render` has to be called by a mounted
 * view: it mounts the views of the open windows, and their rules exist only as long as those views
 * do. So a press that opens a window waits a tick before it uses the rules.
 */
import { computed, defineComponent, h, nextTick, onScopeDispose, type Component } from 'vue';
import { ToolKindConstants as Kinds } from '@classroom/constants';
import type { IconName } from '@foundation/icons';
import { useAnswerMachineModule, usePersonalInfoModule, useToolsModule } from '@classroom/store';
import { useTeacherQuestion } from '../interaction/answer-machine/use-teacher-question';
import { useCountdown } from '../interaction/countdown/use-countdown';
import { useRandomSelect } from '../interaction/random-select/use-random-select';
import { useStudentResponder, useTeacherResponder } from '../interaction/responder/use-responder';
import { useRankList } from '../interaction/rewards/use-rank-list';
import { useStudentSignIn } from '../interaction/sign-in/use-student-sign-in';
import { useTeacherSignIn } from '../interaction/sign-in/use-teacher-sign-in';
import { useToolsPanel } from '../views/side-bars/use-tools-panel';
import type { useMemberShare } from './member-share';
import type { ToolName, ToolPictures } from './tools';

/** So long that no tool ends by itself. */
const QUESTION = { answerItems: ['A', 'B'], answerRightItems: ['A'], questionType: 0, time: 3600 } as const;
const SIGN_IN_MS = 3_600_000;

/** A window with nothing but its rules; `rules` has them while it is open. */
function openWindow<Rules, Props>(use: (props: Props) => Rules) {
  // One object shared by the view and the caller: `setup` fills it and disposal empties it. Read
  // `rules` at the moment of use, since a copy taken earlier may belong to a window that is gone.
  const opened = { rules: undefined as Rules | undefined };
  const view = defineComponent({
    props: { entries: { type: Number, default: 0 } },
    // `use` runs inside `setup`, so its watchers and computed values belong to this instance and
    // stop when it is unmounted.
    setup(props) {
      const rules = use(props as Props);
      opened.rules = rules;
      // Only the instance that set the rules may clear them. If a new window is set up before the
      // old one is disposed, the old one leaves the new rules alone.
      onScopeDispose(() => opened.rules === rules && (opened.rules = undefined));
      return () => null;
    },
  });
  // `Object.assign` returns `opened` itself. A spread copy would keep the `undefined` of now and
  // never get the rules.
  return Object.assign(opened, { view: view as Component });
}

/** The interaction tools of one member, each with its rules and without its window. */
export function useMemberTools(share: ReturnType<typeof useMemberShare>) {
  const tools = useToolsModule();
  const answers = useAnswerMachineModule();
  const self = usePersonalInfoModule();
  const panel = useToolsPanel();
  // The position is looked up at each press, because `switchTool` takes an index and the panel's
  // list is a ref that can change. An icon that isn't in the list gives -1.
  const open = (icon: IconName) =>
    panel.switchTool(panel.tools.value.findIndex((tool) => tool.icon === icon));
  // The rank list and the question need no window: they are set up right here and have their rules
  // for as long as the caller's scope lives.
  const rankList = useRankList();
  const question = useTeacherQuestion();
  // The getter keeps the count reactive; passing `props.entries` itself would freeze it at its
  // first value.
  const timer = openWindow((props: { entries: number }) => useCountdown(() => props.entries));
  const randomSelect = openWindow(useRandomSelect);
  const teacherSignIn = openWindow(useTeacherSignIn);
  const studentSignIn = openWindow(useStudentSignIn);
  const teacherResponder = openWindow(useTeacherResponder);
  const studentResponder = openWindow(useStudentResponder);

  async function pressSignIn(): Promise<void> {
    if (tools.attendance.isStart) return teacherSignIn.rules?.handleStop();
    teacherSignIn.rules?.handleCloseOrFold();
    await open('signin-launch');
    // The window is mounted with the next render, and its rules are there only after that. A
    // member who got no window starts nothing.
    await nextTick();
    if (!teacherSignIn.rules) return;
    teacherSignIn.rules.duration.value = SIGN_IN_MS;
    await teacherSignIn.rules.handleStart();
  }

  async function pressResponder(): Promise<void> {
    const { isOpen, isEnd, isStart, resultUserId } = tools.responder;
    // Has to come before the next check, which takes every ended race: one with a winner is
    // restarted, one without is closed.
    if (isEnd && resultUserId) return teacherResponder.rules?.restart();
    if (isStart || isEnd) return teacherResponder.rules?.close();
    if (!isOpen) await open('responder');
    await nextTick();
    await teacherResponder.rules?.startResponder();
  }

  /** A press on the tool's button: it begins, or ends when it runs. */
  const presses: Record<ToolName, () => unknown> = {
    // Whatever isn't 'INIT' is stopped, a paused timer too. Without a window nothing happens.
    timer: () => timer.rules?.handleTimerAction(timer.rules.state.value === 'INIT' ? 'start' : 'stop'),
    question: () => (answers.isQuestionRunning ? question.endAnswer() : question.startAnswer(QUESTION)),
    'rank list': () => (tools.isShowRankList ? rankList.hide() : open('rank')),
    'random select': () => (tools.randomSelect.isOpen ? randomSelect.rules?.close() : open('random-select')),
    'sign-in': pressSignIn,
    responder: pressResponder,
    share: share.press,
  };
  // Without a mounted timer the state is `undefined`, so this is false and `running` says 'open'
  // for a countdown that the store shows.
  const isPaused = () => timer.rules?.state.value === 'PAUSED';
  /** A student does what the tool asks for; the teaching side pauses the timer or lets it go on. */
  const replies: Partial<Record<ToolName, () => unknown>> = {
    timer: () => self.selfIsStaff && timer.rules?.handleTimerAction(isPaused() ? 'resume' : 'pause'),
    'sign-in': () => studentSignIn.rules?.handleSignIn(),
    responder: () => studentResponder.rules?.responderByStudent(),
    share: share.reply,
  };

  // The key tells one run from the next. Staff also get the count, so for them the value changes
  // with each student: key `k` and two students give 'k, 2 have signed in'.
  function runningSignIn(): unknown {
    const { isStart, signInCount } = tools.attendance;
    if (!isStart) return false;
    const key = tools.getToolUniquekey(Kinds.ATTENDANCE);
    return self.selfIsStaff ? `${key}, ${signInCount} have signed in` : key;
  }
  // The end is looked at first, so a finished race shows its result whatever `isStart` still says.
  // Before the start it gives false, like a tool that doesn't run.
  function race(): unknown {
    const { isEnd, isStart, resultUserId } = tools.responder;
    return isEnd ? `won by ${resultUserId || 'nobody'}` : isStart && 'runs';
  }
  const running = computed((): ToolPictures => ({
    timer: tools.getShowCountdown && (isPaused() ? 'paused' : 'open'),
    question: answers.isQuestionRunning && answers.getCurrentAnswerMachine?.id,
    'rank list': tools.isShowRankList,
    'random select': tools.randomSelect.isOpen,
    'sign-in': runningSignIn(),
    responder: race(),
    share: share.seen(),
  }));

  return {
    press: (tool: ToolName) => presses[tool](),
    reply: (tool: ToolName) => replies[tool]?.(),
    running,
    // The stores read here make the surrounding view render again when a tool opens or closes. At
    // zero entries the timer's view is unmounted, and its rules go with it.
    render: (entries: number) => [
      entries > 0 ? h(timer.view, { entries }) : null,
      tools.randomSelect.isOpen ? h(randomSelect.view) : null,
      tools.responder.isOpen ? h((self.selfIsStaff ? teacherResponder : studentResponder).view) : null,
      tools.attendance.isOpen ? h((self.selfIsStaff ? teacherSignIn : studentSignIn).view) : null,
    ],
  };
}
