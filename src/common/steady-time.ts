/** Less than that is no matter, and the two clocks never agree to the millisecond. */
const LEAST_STEP_MS = 1000;

const ahead = () => Date.now() - performance.now();

let latestAhead = ahead();
/** By how much the computer's clock has been set back since the start, less what it has been set forward. */
let setBack = 0;

let readSystemStart: (() => number) | undefined;
let systemStart = 0;

/**
 * Lets a page tell sleep from a clock that is set forward. `read` says when the system has started, by its present
 * clock: setting that clock moves the start, sleep doesn't.
 */
export function followSystemStart(read: () => number): void {
  readSystemStart = read;
  systemStart = read();
}

/** How much of a jump forward is due to a change of the clock. */
function setForward(): number {
  const before = systemStart;
  systemStart = readSystemStart?.() ?? before;
  const step = systemStart - before;
  return step > LEAST_STEP_MS ? step : 0;
}

/**
 * Milliseconds for measuring how long ago something was in this page or process. They go on while the computer
 * sleeps, as `performance.now()` doesn't everywhere, and never jump when its clock is put right.
 */
export function steadyNow(): number {
  const nowAhead = ahead();
  const jump = nowAhead - latestAhead;
  latestAhead = nowAhead;
  if (jump < -LEAST_STEP_MS) {
    setBack -= jump;
    systemStart += jump;
  } else if (jump > LEAST_STEP_MS) setBack -= setForward();
  return Date.now() + setBack;
}
