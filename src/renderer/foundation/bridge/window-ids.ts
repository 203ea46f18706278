import type { PageName } from '@common/pages';
import { LocalStore } from '../settings/local-store';

let windowIds: Partial<Record<string, number>> | undefined;

/**
 * Content id of a page's window. Windows come and go, so the list is read anew for each run of the page's
 * code, but only once in it: a burst of messages would otherwise stop at every one for the main process.
 */
export function windowIdOf(name: PageName): number | undefined {
  if (!windowIds) {
    windowIds = LocalStore.getSingleData('currentWindowIds') ?? {};
    queueMicrotask(() => (windowIds = undefined));
  }
  return windowIds[name];
}
