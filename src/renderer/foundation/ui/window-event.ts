import { onScopeDispose } from 'vue';

/** Hears an event of the window for as long as the view lives. */
export function useWindowEvent<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): void {
  addEventListener(name, listener);
  onScopeDispose(() => removeEventListener(name, listener));
}
