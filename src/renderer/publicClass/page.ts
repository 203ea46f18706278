/*
 * Gives components typed access to the bridge and services that main.ts passes to `createPage`.
 */
import { usePage, type Page } from '@foundation/page';
import type { PublicClassBridge } from './bridge';
import type { LiveServices } from './services/services-root';

export interface PublicClassPage extends Page {
  ipc: PublicClassBridge;
  services: LiveServices;
}

export const usePublicClass = usePage<PublicClassPage>;
