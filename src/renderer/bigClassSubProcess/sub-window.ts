import '@foundation/theme/theme.css';
import './window-edge.css';
import { createPinia, setActivePinia } from 'pinia';
import { createApp, type Component } from 'vue';
import { subWindowIpc, type SubWindowIpc } from '@classroom/bridge';
import { followBigClass, type StateRequest, type StoreCopy } from '@classroom/store';
import type { SubWindowName } from '@common/pages';
import { startErrorMonitor } from '@foundation/reports';
import { createPage, usePage, type Page } from '@foundation/page';

interface SubWindowPage extends Page {
  ipc: SubWindowIpc;
  /** This window's copy of the class's store. */
  services: StoreCopy;
}

export const useSubWindow = usePage<SubWindowPage>;

interface SubWindow {
  name: SubWindowName;
  title: string;
  view: Component;
  /** Fields of the class's store that the view needs from the beginning. */
  state: StateRequest;
}

/** Starts the page of a sub-window on a copy of the class's store. */
export function startSubWindow({ name, title, view, state }: SubWindow): void {
  // By this name the client's own windows are left out of what can be shared.
  document.title = `${title} - Velmora`;
  const app = createApp(view);
  startErrorMonitor(app);
  const pinia = createPinia();
  setActivePinia(pinia);
  const services = followBigClass(name, state, pinia);
  app
    .use(pinia)
    .use(createPage({ ipc: subWindowIpc, services }))
    .mount('#app');
}
