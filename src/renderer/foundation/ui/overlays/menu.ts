/*
 * Shows a menu in a small Vue app of its own, which is unmounted and its element removed once the
 * menu has closed.
 */
import { createApp, h } from 'vue';
import { monitorViews } from '../../reports/error-monitor';
import type { Anchor, Placement } from './placement';
import UiMenu, { type MenuItem } from './UiMenu.vue';

/**
 * A box without size at the pointer, so the menu is placed as if beside an element.
 */
const pointOf = (event: MouseEvent): Anchor => ({
  getBoundingClientRect: () => new DOMRect(event.clientX, event.clientY, 0, 0),
});

/** Opens a menu below an element, or where the pointer is: `@contextmenu.prevent="openMenu($event, items)"`. */
export function openMenu(
  at: Element | MouseEvent,
  items: readonly MenuItem[],
  placement: Placement = 'bottom-start',
): void {
  // Read before mounting, as the focus may move into the menu; `onClose` gives it back.
  const before = document.activeElement;
  const place = document.body.appendChild(document.createElement('div'));
  const app = createApp({
    render: () =>
      h(UiMenu, {
        items,
        anchor: at instanceof Element ? at : pointOf(at),
        placement,
        onClose: () => before instanceof HTMLElement && before.focus({ preventScroll: true }),
        onClosed() {
          app.unmount();
          place.remove();
        },
      }),
  });
  monitorViews(app);
  app.mount(place);
}
