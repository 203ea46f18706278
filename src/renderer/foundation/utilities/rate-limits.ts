import { useDebounceFn } from '@vueuse/core';

type Action<Values extends unknown[]> = (...values: Values) => void;

/** Runs once no call has come for `wait` ms, with the latest values. */
export const debounceFn = <Values extends unknown[]>(action: Action<Values>, wait = 500): Action<Values> =>
  useDebounceFn(action, wait);

/**
 * For buttons: the first call runs at once, further ones are debounced. When a debounced call has run
 * and another `wait` ms have passed, the next call runs at once again.
 */
export function immediateDebounce<Values extends unknown[]>(
  action: Action<Values>,
  wait = 200,
): Action<Values> {
  let isFree = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (...values) => {
    if (isFree) {
      isFree = false;
      action(...values);
      return;
    }
    clearTimeout(timer);
    timer = setTimeout(() => {
      timer = setTimeout(() => (isFree = true), wait);
      action(...values);
    }, wait);
  };
}

/** One run in `wait` ms: the first call's, at once or (`trailing`) at the end; calls between are dropped. */
export function throttle<Values extends unknown[]>(
  action: Action<Values>,
  wait = 500,
  trailing = false,
): Action<Values> {
  let isOpen = false;
  return (...values) => {
    if (isOpen) return;
    isOpen = true;
    if (!trailing) action(...values);
    setTimeout(() => {
      isOpen = false;
      if (trailing) action(...values);
    }, wait);
  };
}

/**
 * For streams of values (wheel, typing, sizes): at most one run in `interval` ms, the first at once, and
 * the latest value is never lost.
 */
export function limitRate<Values extends unknown[]>(
  action: Action<Values>,
  interval: number,
): Action<Values> {
  let isOpen = false;
  let latest: Values | undefined;
  function run(values: Values): void {
    isOpen = true;
    latest = undefined;
    setTimeout(() => {
      isOpen = false;
      if (latest) run(latest);
    }, interval);
    action(...values);
  }
  return (...values) => {
    if (isOpen) latest = values;
    else run(values);
  };
}
