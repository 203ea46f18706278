import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAnswerMachineModule } from '@classroom/store';
import { keepStored } from '../../keep-stored';
import { useClassroom } from '../../page';
import { sayUntilHeard } from '../../services/messages/tell-room';
import type { Question } from '../../services/tool-service';
import { unstoredQuestions } from './unstored-questions';

/** Within this time an answer may still say that a question runs that has ended at the server. */
const LATE_ANSWER_MS = 5000;

/** Brings the question to the server as the room was told of it, for members who enter later. */
export function useStoredQuestion() {
  const { services } = useClassroom();
  const { ToolService } = services;
  const machine = useAnswerMachineModule();
  const unstored = unstoredQuestions(services);

  /** Without its results. */
  const forget = (id: string) => keepStored(() => ToolService.closeAnswerQuestion(id));

  /** `tell` says it to the room once more, with the seconds that are left. */
  async function keepStart(
    question: Question,
    token: string,
    tell: (left: number) => Promise<boolean>,
  ): Promise<void> {
    const { id, time } = question;
    const startedAt = steadyNow();
    const isCurrent = () => machine.getCurrentAnswerMachine?.id === id;
    const isRunning = () => machine.isQuestionRunning && isCurrent();
    /** A colleague may have ended the question before the server knew of its start. */
    async function endIfOver(): Promise<void> {
      if (isRunning()) return;
      await (isCurrent() ? keepStored(() => ToolService.finishAnswerQuestion({ id }, token)) : forget(id));
    }
    async function isHeld(): Promise<boolean> {
      const { question_id, is_finished: isOver } = await ToolService.getAnswer();
      return question_id === id && !isOver;
    }
    const say = () => tell(time - Math.round((steadyNow() - startedAt) / 1000));
    // The colleague's word may have waited for the connection, too.
    let repeated: Promise<void> | undefined;
    const repeat = () => {
      const rules = { isWanted: isRunning, isHeld };
      repeated = sayUntilHeard(services, Kinds.SET_ANSWER_MSG, say, rules).then(endIfOver);
    };

    unstored.add(id);
    const start = () => ToolService.startAnswerQuestion(question, token).then(endIfOver);
    await keepStored(start, { isWanted: isRunning, repeat });
    await repeated;
    if (!isRunning()) await wait(LATE_ANSWER_MS);
    unstored.delete(id);
  }

  /** The end names its question: no later one ends by it. */
  function keepEnd(id: string, token: string, tell: () => Promise<boolean>): void {
    const repeat = () => sayUntilHeard(services, Kinds.SET_ANSWER_MSG, tell, {});
    void keepStored(() => ToolService.finishAnswerQuestion({ id }, token), { repeat });
  }

  return { keepStart, keepEnd, forget };
}
