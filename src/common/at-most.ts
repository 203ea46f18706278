/**
 * Runs at most so many tasks at a time, the others in their order, urgent ones first:
 * `const inTurn = atMost(3); void inTurn(() => upload(file));`
 */
export function atMost(most: number) {
  const waiting: { begin: () => void; isUrgent: () => boolean }[] = [];
  let running = 0;
  return async function inTurn<Result>(task: () => Promise<Result>, isUrgent = () => false): Promise<Result> {
    if (running < most) running += 1;
    else await new Promise<void>((begin) => waiting.push({ begin, isUrgent }));
    try {
      return await task();
    } finally {
      // The place goes straight to the next one.
      const urgent = waiting.findIndex((one) => one.isUrgent());
      const [next] = waiting.splice(Math.max(0, urgent), 1);
      if (next) next.begin();
      else running -= 1;
    }
  };
}
