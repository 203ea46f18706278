import { onScopeDispose } from 'vue';
import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import type { ClassMessageKind } from '@classroom/constants';
import { findMember, usePersonalInfoModule, useUsersModule } from '@classroom/store';
import { useLoad } from '@foundation/ui';
import { askSpread } from './ask-spread';
import { useClassroom } from './page';

/** After a message the server's answer is up to date again within this time. */
const STORED_AFTER_MS = 1000;
const MOST_TRIES = 4;

const hasList = () => findMember(useUsersModule().users, usePersonalInfoModule().getSelfUserId) !== undefined;

interface EntryQuestion<Answer> {
  ask(): Promise<Answer>;
  show(answer: Answer, isReturn: boolean): void;
  /** Messages that make an earlier answer wrong. */
  changedBy: readonly ClassMessageKind[];
  /** Asks again when the older one of two such messages came last. */
  isContestable?: boolean;
}

/**
 * Something that this client asks the server whenever it enters, again until it is answered. `load(true)`:
 * after a break; what ended meanwhile is to end here, too.
 */
export function useEntryQuestion<Answer>({ ask, show, changedBy, isContestable }: EntryQuestion<Answer>) {
  const { quorvoMsg } = useClassroom().services;
  let changedAt = 0;
  let isAnswered = false;
  const follow = () => void (changedAt = steadyNow());
  for (const kind of changedBy) {
    onScopeDispose(quorvoMsg.on(`getCustomMsg-${kind}`, follow));
    onScopeDispose(quorvoMsg.on(`sendCustomSuccess-${kind}`, follow));
  }
  // Before the members' list is there, nobody's orders are obeyed.
  const isChange = (type: number) => (changedBy as readonly number[]).includes(type);
  onScopeDispose(
    quorvoMsg.on('dropped', ({ type }) => {
      if (!isChange(type)) return;
      follow();
      // The answer may have come before this message, and the list comes after it.
      if (isAnswered && !hasList()) void askAgain(true);
    }),
  );

  async function askForLatest(): Promise<Answer> {
    for (let tries = 1; ; tries += 1) {
      const askedAt = steadyNow();
      const answer = await ask();
      const pause = changedAt + STORED_AFTER_MS - askedAt;
      if (pause <= 0 || tries === MOST_TRIES) return answer;
      await wait(pause);
    }
  }

  let hasReturned = false;
  const { load } = useLoad(askForLatest, (answer) => {
    isAnswered = true;
    const isReturn = hasReturned;
    hasReturned = false;
    show(answer, isReturn);
  });
  function askAgain(isReturn = false): Promise<boolean> {
    hasReturned ||= isReturn;
    return load();
  }

  let timer: ReturnType<typeof setTimeout> | undefined;
  const settle = (type: number) => {
    if (!isContestable || !isChange(type)) return;
    clearTimeout(timer);
    timer = setTimeout(() => void askAgain(true), askSpread());
  };
  onScopeDispose(quorvoMsg.on('contested', settle));
  onScopeDispose(() => clearTimeout(timer));
  return askAgain;
}
