import { computed, defineComponent, h } from 'vue';
import { useAnswerMachineModule, useToolsModule } from '@classroom/store';
import { useTeacherQuestion } from '../interaction/answer-machine/use-teacher-question';
import { useCountdown } from '../interaction/countdown/use-countdown';
import { useRandomSelect } from '../interaction/random-select/use-random-select';
import { useRankList } from '../interaction/rewards/use-rank-list';
import { useToolsPanel } from '../views/side-bars/use-tools-panel';
import type { ToolName } from './class-picture';

/** Places in the tools' panel. */
const [RANDOM_SELECT, RANK_LIST] = [4, 5];
/** So long that no tool ends by itself. */
const QUESTION = { answerItems: ['A', 'B'], answerRightItems: ['A'], questionType: 0, time: 3600 } as const;

/** The interaction tools of one member, each with its rules and without its window. */
export function useMemberTools() {
  const tools = useToolsModule();
  const answers = useAnswerMachineModule();
  const panel = useToolsPanel();
  const rankList = useRankList();
  const question = useTeacherQuestion();
  let timer: ReturnType<typeof useCountdown> | undefined;
  let randomSelect: ReturnType<typeof useRandomSelect> | undefined;

  const Timer = defineComponent({
    props: { entries: { type: Number, required: true } },
    setup(props) {
      timer = useCountdown(() => props.entries);
      return () => null;
    },
  });
  const RandomSelect = defineComponent(() => {
    randomSelect = useRandomSelect();
    return () => null;
  });

  /** A press on the tool's button: it begins, or ends when it runs. */
  const presses: Record<ToolName, () => unknown> = {
    timer: () => timer?.handleTimerAction(timer.state.value === 'INIT' ? 'start' : 'stop'),
    question: () => (answers.isQuestionRunning ? question.endAnswer() : question.startAnswer(QUESTION)),
    'rank list': () => (tools.isShowRankList ? rankList.hide() : panel.switchTool(RANK_LIST)),
    'random select': () =>
      tools.randomSelect.isOpen ? randomSelect?.close() : panel.switchTool(RANDOM_SELECT),
  };
  const running = computed(() => ({
    timer: tools.getShowCountdown,
    question: answers.isQuestionRunning && answers.getCurrentAnswerMachine?.id,
    'rank list': tools.isShowRankList,
    'random select': tools.randomSelect.isOpen,
  }));

  return {
    press: (tool: ToolName) => presses[tool](),
    running,
    render: (entries: number) => [
      entries > 0 ? h(Timer, { entries }) : null,
      tools.randomSelect.isOpen ? h(RandomSelect) : null,
    ],
  };
}
