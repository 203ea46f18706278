import type { SubWindowName } from '@common/pages';

const NAME = 'subWinCreateTimer';
const PATIENCE_MS = 5000;

const keyOf = (name: SubWindowName) => `${NAME}-${name}`;

/** A window that closed or crashed could not stop its timers; their keys would silence the next ones. */
export function clearForgottenWatchdogs(): void {
  for (const key of Object.keys(localStorage)) {
    if (key.startsWith(`${NAME}-`)) localStorage.removeItem(key);
  }
}

/** Calls `onLate` when the sub-window hasn't reported itself in time; one timer a window at once. */
export function watchCreation(name: SubWindowName, onLate: () => void): void {
  if (localStorage.getItem(keyOf(name)) !== null) return;
  const timer = window.setTimeout(() => {
    localStorage.removeItem(keyOf(name));
    onLate();
  }, PATIENCE_MS);
  localStorage.setItem(keyOf(name), String(timer));
}

/** The sub-window is there. */
export function stopWatchingCreation(name: SubWindowName): void {
  window.clearTimeout(Number(localStorage.getItem(keyOf(name))));
  localStorage.removeItem(keyOf(name));
}
