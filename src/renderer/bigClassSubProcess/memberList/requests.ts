import { subWindowIpc, type ClassRequest } from '@classroom/bridge';

/** Asks the class window for something that concerns the whole class. */
export function askClass(request: ClassRequest): void {
  subWindowIpc.notifyBigClassRenderer('global-module-update', request);
}
