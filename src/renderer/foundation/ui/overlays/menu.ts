import { createApp, h } from 'vue';
import type { IconName } from '../../icons';
import { monitorViews } from '../../reports/error-monitor';
import type { Anchor, Placement } from './placement';
import UiMenu from './UiMenu.vue';

export interface MenuItem {
  label: string;
  icon?: IconName;
  /** For what cannot be taken back. */
  danger?: boolean;
  disabled?: boolean;
  /** Bears a tick: it is one of several, or is on. */
  chosen?: boolean;
  /** Stands above the first of those that belong together. */
  heading?: string;
  run(): void;
}

const pointOf = (event: MouseEvent): Anchor => ({
  getBoundingClientRect: () => new DOMRect(event.clientX, event.clientY, 0, 0),
});

/** Opens a menu below an element, or where the pointer is: `@contextmenu.prevent="openMenu($event, items)"`. */
export function openMenu(
  at: Element | MouseEvent,
  items: readonly MenuItem[],
  placement: Placement = 'bottom-start',
): void {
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
