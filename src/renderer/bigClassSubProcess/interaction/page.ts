/*
 * Gives the discussion its typed page, whose `ipc` and `ready` promise its composables share, and
 * passes its requests to the class window over one channel.
 */
import { subWindowIpc, type SubWindowIpc } from '@classroom/bridge';
import type { DiscussionRequest } from '@classroom/chat';
import { usePage, type Page } from '@foundation/page';

export interface DiscussionPage extends Page {
  ipc: SubWindowIpc;
  services: {
    /** The class's state has arrived. */
    ready: Promise<void>;
  };
}

export const useDiscussionPage = usePage<DiscussionPage>;

export function askClass(request: DiscussionRequest): void {
  subWindowIpc.notifyBigClassRenderer('interaction-module-update', request);
}
