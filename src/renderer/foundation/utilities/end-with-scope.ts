import { onScopeDispose } from 'vue';

/**
 * Ends subscriptions with the view or composable that made them. `stops` are what `on` and `registerIpcEvent`
 * return.
 */
export function endWithScope(...stops: (() => void)[]): void {
  onScopeDispose(() => stops.forEach((stop) => stop()));
}
