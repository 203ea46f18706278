/*
 * Binds the shared page hook to this page's `ipc` and `services` types, adding no behaviour.
 */
import type { BigClassIpc } from '@classroom/bridge';
import { usePage, type Page } from '@foundation/page';
import type { ServicesRoot } from './services/services-root';

export interface ClassroomPage extends Page {
  ipc: BigClassIpc;
  services: ServicesRoot;
}

export const useClassroom = usePage<ClassroomPage>;
