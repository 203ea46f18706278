import type { Pinia } from 'pinia';
import type { SubWindowName } from '@common/pages';
import { bigClassIpc } from '../../bridge/big-class-ipc';
import type { InitialData, InitialDataRequest } from '../../bridge/class-page-messages';
import { hasModule, onCommit, stateOf } from '../modules';
import { FIRST_STATE_CHANNELS, routeOf } from './routes';

/**
 * Keeps the sub-windows' copies of the store equal to the big class's own. A window that asks gets the
 * state of that moment and from then on every commit, in order; messages to one window never overtake each
 * other, so nothing is missing between the two and nothing comes twice.
 */
export function mirrorToSubWindows(pinia: Pinia): () => void {
  const contentIds = new Map<SubWindowName, number>();

  const stopCommits = onCommit(pinia, (commit, payload) => {
    const [channel, ...windows] = routeOf(commit) ?? [];
    for (const name of windows)
      bigClassIpc.sendToWindowId(contentIds.get(name), channel!, { commit, payload });
  });

  const names = Object.keys(FIRST_STATE_CHANNELS) as SubWindowName[];
  const stopRequests = names.map((name) =>
    bigClassIpc._registerIpcEvent(FIRST_STATE_CHANNELS[name], ({ senderId }, request: InitialDataRequest) => {
      bigClassIpc.sendToWindowId(senderId, FIRST_STATE_CHANNELS[name], readState(pinia, request));
      contentIds.set(name, senderId);
      bigClassIpc.subModuleCreated(name);
      bigClassIpc.consoleLog(`【窗口】初始化----name:${name},msg:子窗口初始化完成`, 'info');
    }),
  );

  // Sub-windows that outlived a reload of the class follow this page from now on.
  for (const name of names) bigClassIpc.sendToTargetWindow(name, 'resend-init-data');

  return () => [stopCommits, ...stopRequests].forEach((stop) => stop());
}

/** Unknown modules and fields give null. */
function readState(pinia: Pinia, request: InitialDataRequest): InitialData {
  const read = (path: string, fields: string[]) => {
    const state = hasModule(path) ? stateOf(pinia, path) : {};
    return Object.fromEntries(fields.map((field) => [field, state[field] ?? null]));
  };
  return Object.fromEntries(Object.entries(request).map(([path, fields]) => [path, read(path, fields)]));
}
