/**
 * Pictures a second for each processor that the encoders of one client may make together, by the machine's
 * load.
 */
const PICTURES: Record<string, number> = { nominal: 70, fair: 70, serious: 35, critical: 20 };
const SAMPLE_MS = 2000;

/** Chromium's Compute Pressure API, not yet in the standard types. */
interface PressureObserverType {
  new (changed: (records: { state: string }[]) => void): {
    observe(source: 'cpu', options: { sampleInterval: number }): Promise<void>;
    disconnect(): void;
  };
}

/** Calls back at once and whenever the load changes the budget; returns what ends it. */
export function followEncoderBudget(changed: (picturesPerSecond: number) => void): () => void {
  const tell = (state: string) =>
    changed((PICTURES[state] ?? PICTURES.nominal!) * navigator.hardwareConcurrency);
  tell('nominal');
  const { PressureObserver } = globalThis as { PressureObserver?: PressureObserverType };
  if (!PressureObserver) return () => {};
  const observer = new PressureObserver((records) => tell(records.at(-1)?.state ?? 'nominal'));
  observer.observe('cpu', { sampleInterval: SAMPLE_MS }).catch(() => {});
  return () => observer.disconnect();
}
