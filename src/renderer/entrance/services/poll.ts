const INTERVAL_MS = 2000;
/** About two minutes. */
export const POLL_LIMIT = 60;

interface PollOptions<Answer> {
  ask: (count: number) => Promise<Answer>;
  /** The first answer ends the poll. */
  onAnswer: (answer: Answer) => void;
  /** `isOver`: nothing more will be asked. */
  onFailure: (error: unknown, isOver: boolean) => void;
}

/**
 * Asks every two seconds, without waiting for earlier answers, until one comes. The returned function stops
 * it; what is still on its way then counts for nothing.
 */
export function startPoll<Answer>({ ask, onAnswer, onFailure }: PollOptions<Answer>): () => void {
  let count = 0;
  let isStopped = false;
  const stop = () => {
    isStopped = true;
    clearInterval(timer);
  };
  const timer = setInterval(() => {
    count += 1;
    if (count === POLL_LIMIT) clearInterval(timer);
    ask(count).then(
      (answer) => {
        if (isStopped) return;
        stop();
        onAnswer(answer);
      },
      (error: unknown) => {
        if (!isStopped) onFailure(error, count >= POLL_LIMIT);
      },
    );
  }, INTERVAL_MS);
  return stop;
}
