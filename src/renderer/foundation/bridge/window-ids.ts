import type { PageName } from '@common/pages';
import { LocalStore } from '../settings/local-store';

/** Content id of a page's window. Windows come and go, so it is looked up for each message. */
export const windowIdOf = (name: PageName): number | undefined =>
  LocalStore.getSingleData('currentWindowIds')?.[name];
