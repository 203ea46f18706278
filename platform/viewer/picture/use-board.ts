import { onScopeDispose } from 'vue';
import { parsedJson } from '@common/parsed-json';
import { TEduBoard } from '@platform/whiteboard';
import type { LiveConnection } from '../live-connection';
import type { ViewerEntry } from '../wire';

const RETRY_MS = 3000;

/** The teachers' whiteboard to look at: its history, and then what they draw. */
export function followBoard(id: string, live: LiveConnection, { account, viewer }: ViewerEntry): void {
  const board = new TEduBoard({
    id,
    classId: account.room_id,
    sdkAppId: Number(account.app_id),
    userId: viewer.user_id,
    userSig: account.sign,
    server: location.origin,
    styleConfig: { globalBackgroundColor: '#18191F', config: { ratio: '16:9' } },
  });
  board.setDrawEnable(false);
  board.setDataSyncEnable(false);
  board.showVideoControl(false);
  live.onBoardRecord((record) => board.addSyncData(parsedJson<object>(record) ?? {}));

  let retry: ReturnType<typeof setTimeout> | undefined;
  board.on('TEB_ERROR', () => (retry = setTimeout(() => board.refresh(), RETRY_MS)));
  const size = new ResizeObserver(() => board.resize());
  size.observe(document.getElementById(id)!);
  onScopeDispose(() => {
    clearTimeout(retry);
    size.disconnect();
    board.destroy();
  });
}
