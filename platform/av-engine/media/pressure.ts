/** How many pictures a second the encoders of one client may make together, by the processor's state. */
const PICTURES: Record<string, number> = { nominal: 150, fair: 150, serious: 75, critical: 40 };
const LOOK_MS = 2000;

/** Chromium's word on the whole machine's load, not yet in the standard types. */
interface PressureObserverType {
  new (changed: (records: { state: string }[]) => void): {
    observe(source: 'cpu', options: { sampleInterval: number }): Promise<void>;
    disconnect(): void;
  };
}

/** Tells how much the machine has to spare; a browser that does not know says nothing. */
export function followPressure(changed: (picturesPerSecond: number) => void): () => void {
  const { PressureObserver } = globalThis as { PressureObserver?: PressureObserverType };
  if (!PressureObserver) return () => {};
  const observer = new PressureObserver((records) => {
    const state = records.at(-1)?.state ?? 'nominal';
    changed(PICTURES[state] ?? PICTURES.nominal!);
  });
  observer.observe('cpu', { sampleInterval: LOOK_MS }).catch(() => {});
  return () => observer.disconnect();
}
