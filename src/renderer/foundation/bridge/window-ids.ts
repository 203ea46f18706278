import type { PageName } from '@common/pages';
import { LocalStore } from '../settings/local-store';

/** Content id of a page's window. Not cached: a window that is opened again has a new one. */
export const windowIdOf = (name: PageName): number | undefined =>
  LocalStore.getSingleData('currentWindowIds')?.[name];
