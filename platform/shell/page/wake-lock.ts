/**
 * Screen wake lock, requested again whenever the page becomes visible: the browser releases it for hidden
 * pages.
 */
export function createWakeLock(): { set(awake: boolean): void } {
  let wanted = false;
  let lock: Promise<WakeLockSentinel | undefined> | undefined;

  function update(): void {
    const hold = wanted && document.visibilityState === 'visible';
    if (hold) lock ??= navigator.wakeLock.request('screen').catch(() => undefined);
    else {
      void lock?.then((held) => held?.release());
      lock = undefined;
    }
  }
  document.addEventListener('visibilitychange', update);
  return {
    set(awake) {
      wanted = awake;
      update();
    },
  };
}
