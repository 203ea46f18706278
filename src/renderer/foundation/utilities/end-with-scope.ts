import { onScopeDispose } from 'vue';

/** What `on` and `registerIpcEvent` return: a view or composable listens as long as it lives. */
export function endWithScope(...stops: (() => void)[]): void {
  onScopeDispose(() => stops.forEach((stop) => stop()));
}
