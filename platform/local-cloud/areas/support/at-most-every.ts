/** Runs at once, and after that only once in so many milliseconds, however often it is called. */
export function atMostEvery(milliseconds: number, run: () => void): () => void {
  let isPlanned = false;
  let last = -Infinity;
  const start = () => {
    isPlanned = false;
    last = performance.now();
    run();
  };
  return () => {
    if (isPlanned) return;
    const wait = last + milliseconds - performance.now();
    if (wait <= 0) return start();
    isPlanned = true;
    setTimeout(start, wait).unref();
  };
}
