/**
 * Runs at most so many tasks at a time, the others in their order:
 * `const inTurn = atMost(3); void inTurn(() => upload(file));`
 */
export function atMost(most: number) {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async function inTurn<Result>(task: () => Promise<Result>): Promise<Result> {
    if (running < most) running += 1;
    else await new Promise<void>((begin) => waiting.push(begin));
    try {
      return await task();
    } finally {
      // The place goes straight to the next one.
      const begin = waiting.shift();
      if (begin) begin();
      else running -= 1;
    }
  };
}
