import type { Pinia } from 'pinia';
import type { SubWindowName } from '@common/pages';
import type {
  ClassRequest,
  InitialData,
  MemberRequest,
  MirroredCommit,
} from '../../bridge/class-page-messages';
import type { DiscussionRequest } from '../../chat/requests';
import { subWindowIpc } from '../../bridge/sub-window-ipc';
import { ROOT_PATH } from '../define-shared-store';
import { commitByName, hasModule, stateOf, type StateRequest } from '../modules';
import { COMMIT_CHANNELS, FIRST_STATE_CHANNELS, splitCommit } from './routes';

export interface StoreCopy {
  /** The first state has arrived. */
  ready: Promise<void>;
  /** Asks for the state anew. */
  refresh(): void;
  stop(): void;
}

/**
 * Makes this window's store a copy of the big class's: the asked fields first, then every commit that the
 * class passes on to this window.
 */
export function followBigClass(page: SubWindowName, request: StateRequest, pinia: Pinia): StoreCopy {
  const channel = FIRST_STATE_CHANNELS[page];
  let becomeReady = () => {};
  const ready = new Promise<void>((resolve) => (becomeReady = resolve));
  let hasState = false;

  const stops = [
    subWindowIpc.registerIpcEvent(channel, (state: InitialData) => {
      for (const [path, fields] of Object.entries(state)) {
        if (hasModule(path)) Object.assign(stateOf(pinia, path), fields);
      }
      hasState = true;
      becomeReady();
    }),
    ...COMMIT_CHANNELS.map((name) =>
      subWindowIpc.registerIpcEvent(
        name,
        (change: MirroredCommit | MemberRequest | ClassRequest | DiscussionRequest) => {
          // Commits that come before the first state are part of it.
          if (hasState && 'commit' in change) repeatCommit(pinia, change);
        },
      ),
    ),
    subWindowIpc.registerIpcEvent('resend-init-data', refresh),
  ];

  function refresh(): void {
    subWindowIpc.notifyBigClassRenderer(channel, request as Record<string, string[]>);
  }
  // A page that is still loading gets few messages at a time.
  if (document.readyState === 'complete') refresh();
  else addEventListener('load', refresh, { once: true });

  return { ready, refresh, stop: () => stops.forEach((stop) => stop()) };
}

function repeatCommit(pinia: Pinia, { commit, payload }: MirroredCommit): void {
  const [module, name] = splitCommit(commit);
  const path = module || ROOT_PATH;
  try {
    if (!hasModule(path)) throw new Error(`No module "${path}"`);
    commitByName(pinia, path, name, payload);
  } catch (error) {
    subWindowIpc.consoleLog(`${commit} could not be repeated: ${error}`);
  }
}
