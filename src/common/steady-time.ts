/** Less than that is no matter, and the two clocks never agree to the millisecond. */
const LEAST_STEP_MS = 1000;

const ahead = () => Date.now() - performance.now();

let latestAhead = ahead();
/** By how much the computer's clock has been set back since the start. */
let setBack = 0;

/**
 * Milliseconds for measuring how long ago something was in this page or process. They go on while the computer
 * sleeps, as `performance.now()` doesn't everywhere, and never jump back when its clock is put right.
 */
export function steadyNow(): number {
  const nowAhead = ahead();
  if (nowAhead < latestAhead - LEAST_STEP_MS) setBack += latestAhead - nowAhead;
  latestAhead = nowAhead;
  return Date.now() + setBack;
}
