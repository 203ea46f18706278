import { onScopeDispose } from 'vue';

/** Listens to a window event until the component unmounts. */
export function useWindowEvent<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): void {
  addEventListener(name, listener);
  onScopeDispose(() => removeEventListener(name, listener));
}
