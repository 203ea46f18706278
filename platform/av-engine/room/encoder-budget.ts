/** Pictures a second that the encoders of one client may make together; receivers share them. */
const MOST_PER_PROCESSOR = 70;
const LEAST = 40;
/** How the budget changes with each sample of the processors' load; small steps, so that it settles. */
const STEPS: Record<string, number> = { nominal: 1.2, fair: 1.1, serious: 0.85, critical: 0.6 };
const SAMPLE_MS = 2000;

/** Chromium's Compute Pressure API, not yet in the standard types. */
interface PressureObserverType {
  new (changed: (records: { state: string }[]) => void): {
    observe(source: 'cpu', options: { sampleInterval: number }): Promise<void>;
    disconnect(): void;
  };
}

/** Calls back at once and then regularly with the pictures per second; returns a function that ends it. */
export function followEncoderBudget(changed: (picturesPerSecond: number) => void): () => void {
  const most = MOST_PER_PROCESSOR * navigator.hardwareConcurrency;
  let budget = most;
  changed(budget);
  const { PressureObserver } = globalThis as { PressureObserver?: PressureObserverType };
  if (!PressureObserver) return () => {};

  let state = 'nominal';
  const observer = new PressureObserver((records) => (state = records.at(-1)?.state ?? state));
  observer.observe('cpu', { sampleInterval: SAMPLE_MS }).catch(() => {});
  const timer = setInterval(() => {
    budget = Math.min(most, Math.max(LEAST, budget * (STEPS[state] ?? 1)));
    changed(Math.round(budget));
  }, SAMPLE_MS);
  return () => {
    clearInterval(timer);
    observer.disconnect();
  };
}
