import { inject, type InjectionKey, type Plugin } from 'vue';
import type { BridgeBase } from '../bridge/bridge-base';

/** What every view of a page can reach. A page adds its own: `interface EntrancePage extends Page {…}`. */
export interface Page {
  ipc: BridgeBase;
  /** The page's services, made once when it starts. */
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
