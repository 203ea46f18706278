import type { ObjectDirective } from 'vue';
import { BridgeBase } from '../../bridge/bridge-base';
import './markup.css';

const ipc = new BridgeBase();

/** Open links in the system's browser: following them here would replace the page. */
function openOutside(event: MouseEvent): void {
  const link = (event.target as Element).closest('a');
  if (!link) return;
  event.preventDefault();
  if (/^https?:$/.test(link.protocol)) ipc.openExternal(link.href);
}

async function show(element: HTMLElement, markup: string | undefined): Promise<void> {
  const { default: purifier } = await import('dompurify');
  element.innerHTML = purifier.sanitize(markup ?? '', { FORBID_TAGS: ['style', 'form', 'input', 'button'] });
}

/** `v-markup="course.org_content"`: text with markup from the server, without anything that could run. */
export const vMarkup: ObjectDirective<HTMLElement, string | undefined> = {
  mounted(element, { value }) {
    element.classList.add('markup');
    element.addEventListener('click', openOutside);
    void show(element, value);
  },
  updated(element, { value, oldValue }) {
    if (value !== oldValue) void show(element, value);
  },
};
