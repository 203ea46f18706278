import { onScopeDispose } from 'vue';

/**
 * Ends subscriptions with the view or composable that made them. `stops` are what `on` and `registerIpcEvent`
 * return.
 */
export function endWithScope(...stops: (() => void)[]): void {
  onScopeDispose(() => stops.forEach((stop) => stop()));
}

/**
 * Tells whether the view or composable that called it is still there:
 * `const isHere = trackScope(); … await answer; if (isHere()) …`
 */
export function trackScope(): () => boolean {
  let isHere = true;
  onScopeDispose(() => (isHere = false));
  return () => isHere;
}
