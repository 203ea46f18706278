import type { EntranceIpc } from '@foundation/bridge';
import { usePage, type Page } from '@foundation/page';
import type { EntranceServices } from './services/entrance-services';

export interface EntrancePage extends Page {
  ipc: EntranceIpc;
  services: EntranceServices;
}

/** In views and composables of the entrance: `const { ipc, services } = useEntrance();` */
export const useEntrance = usePage<EntrancePage>;
