import { inject, type InjectionKey, type Plugin } from 'vue';
import type { BridgeBase } from '../bridge/bridge-base';

/** Objects provided to every view of a page. A page adds its own: `interface EntrancePage extends Page {…}`. */
export interface Page {
  ipc: BridgeBase;
  /** Singletons, created at the page's start. */
  services: object;
}

const PAGE: InjectionKey<Page> = Symbol('page');

/** `createApp(Root).use(createPage({ ipc, services }))`, in tests `global: { plugins: [createPage(…)] }`. */
export function createPage<Own extends Page>(page: Own): Plugin {
  return { install: (app) => void app.provide(PAGE, page) };
}

/**
 * The page's objects, for views and composables. An area names its type once,
 * `export const useEntrance = usePage<EntrancePage>;`, and then writes `const { ipc, services } = useEntrance()`.
 */
export function usePage<Own extends Page = Page>(): Own {
  const page = inject(PAGE, null);
  if (!page) throw new Error('This view stands outside of a page: install createPage(…) first');
  return page as Own;
}
