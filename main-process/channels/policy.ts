/*
 * Gives the shell the decisions it needs about pages: who may write to whom, which folders can be
 * read, the content policy and the hosts for the referer. Messages between pages are decided by a
 * fixed table of page names, while the policy and the hosts are derived from the configuration at
 * each call.
 */
import { serviceAddresses } from '@common/environment';
import type { PageName } from '@common/pages';
import type { ShellPolicy, ShellWindow } from '@platform/shell';
import type { LocalConfigFile } from '../settings/local-config';
import { BIG_CLASS_CHILDREN, pageOf } from '../windows/window-manager';
import { contentPolicy } from './content-policy';

/** Which pages a page may send to; everything else between pages is dropped. */
const MESSAGE_ROADS: Record<PageName, readonly PageName[]> = {
  entrance: [],
  bigClass: [...BIG_CLASS_CHILDREN, 'shareRecord', 'entrance'],
  bigClassMemberList: ['bigClass', 'bigClassScreenShareStatusBar'],
  bigClassInteraction: ['bigClass', 'bigClassScreenShareStatusBar'],
  bigClassScreenShareWindowSelect: ['bigClass', 'bigClassScreenShareStatusBar'],
  bigClassScreenShareStatusBar: ['bigClass', 'bigClassScreenShareWindowSelect'],
  publicClass: ['publicClass', 'entrance', 'imgViewer'],
  imgViewer: [],
  screenCapture: [],
  h5Preview: [],
  shareRecord: ['bigClass'],
};

/**
 * Both windows must belong to a known page. The table is read from sender to receiver, so a road
 * back needs an entry of its own: `bigClass` may write to `entrance`, but not the reverse.
 */
function mayMessage(from: ShellWindow, to: ShellWindow): boolean {
  const [sender, receiver] = [pageOf(from), pageOf(to)];
  return Boolean(sender && receiver && MESSAGE_ROADS[sender].includes(receiver));
}

/** Permissions that the shell grants to pages without asking main each time. */
export function createPolicy(config: LocalConfigFile, readableFolders: string[]): ShellPolicy {
  // A function rather than a value, so that each call asks the configuration again.
  const servers = () => config.read(['environment', 'platform', 'cloud']);
  return {
    mayMessage,
    readableFolders: () => readableFolders,
    contentPolicy: () => contentPolicy(servers()),
    refererHosts() {
      const { classVideo } = serviceAddresses(servers());
      return classVideo ? [new URL(classVideo).hostname] : [];
    },
  };
}
