/** Not among the types of the standard library. */
interface IdleDetector extends EventTarget {
  readonly screenState: 'locked' | 'unlocked' | null;
  start(): Promise<void>;
}
declare const IdleDetector: new () => IdleDetector;

/** Tells when the user unlocks the screen, on systems that let the browser know. */
export function watchUnlock(onUnlock: () => void): void {
  const detector = new IdleDetector();
  let wasLocked = false;
  detector.addEventListener('change', () => {
    const isLocked = detector.screenState === 'locked';
    if (wasLocked && !isLocked) onUnlock();
    wasLocked = isLocked;
  });
  detector.start().catch(() => {});
}
