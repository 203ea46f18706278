import type { ObjectDirective } from 'vue';
import { immediateDebounce } from '../../utilities/rate-limits';

type Handler = (event: Event) => void;

const EVENTS = ['click', 'scroll', 'dblclick'];

interface Binding {
  eventName: string;
  handler: Handler | undefined;
  listener: Handler;
}

const bindings = new WeakMap<HTMLElement, Binding>();

const handlerOf = (value: unknown) => (typeof value === 'function' ? (value as Handler) : undefined);

/**
 * `v-debounce="send"` or `v-debounce.scroll.500="load"`: the first event acts at once, a burst after it
 * once. One limiter lives as long as the element, so a handler written in the template, which is new at
 * each update, cannot slip a second press through.
 */
export const vDebounce: ObjectDirective<HTMLElement, Handler | undefined> = {
  mounted(element, { value, modifiers }) {
    const names = Object.keys(modifiers);
    const wait = names.find((name) => /^\d+$/.test(name));
    const limited = immediateDebounce(
      (event: Event) => binding.handler?.(event),
      wait === undefined ? undefined : Number(wait),
    );
    const binding: Binding = {
      eventName: names.findLast((name) => EVENTS.includes(name)) ?? 'click',
      handler: handlerOf(value),
      listener: (event) => binding.handler && limited(event),
    };
    bindings.set(element, binding);
    element.addEventListener(binding.eventName, binding.listener);
  },
  updated(element, { value }) {
    const binding = bindings.get(element);
    if (binding) binding.handler = handlerOf(value);
  },
  beforeUnmount(element) {
    const binding = bindings.get(element);
    if (binding) element.removeEventListener(binding.eventName, binding.listener);
  },
};
