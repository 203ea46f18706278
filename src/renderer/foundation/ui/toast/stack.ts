/*
 * Mounts a small Vue app inside a parent element to draw the toasts that belong there, and takes
 * it down once they have faded and none is left.
 */
import { computed, createApp, h } from 'vue';
import { monitorViews } from '../../reports/error-monitor';
import { openToasts } from './notice';
import ToastStack from './ToastStack.vue';

const parents = new WeakSet<HTMLElement>();

/** One stack per parent element; unmounted after its last toast has faded out. */
export function showToasts(parent: HTMLElement): void {
  if (parents.has(parent)) return;
  parents.add(parent);
  const inParent = parent !== document.body;
  const toasts = computed(() =>
    openToasts.filter((toast) => (toast.options.parent ?? document.body) === parent),
  );
  const place = parent.appendChild(document.createElement('div'));

  function removeWhenEmpty(): void {
    if (toasts.value.length > 0) return;
    // Forgotten together with its app, so that the next toast in this parent mounts a new stack.
    parents.delete(parent);
    app.unmount();
    place.remove();
  }

  const app = createApp({
    render: () => h(ToastStack, { toasts: toasts.value, inParent, onFaded: removeWhenEmpty }),
  });
  monitorViews(app);
  app.mount(place);
}
