import { onScopeDispose } from 'vue';
import { TEduBoard } from '@platform/whiteboard';
import { boardAddress, boardHeaders } from '@platform/whiteboard/sync/history';
import type { HistoryAnswer } from '@platform/whiteboard/wire';
import type { ViewerEntry } from '../wire';

/** Strokes reach the server several times a second. */
const LOOK_MS = 300;
const RETRY_MS = 2000;

/** The teachers' whiteboard to look at: what they draw comes from its history. */
export async function followBoard(id: string, { account, viewer }: ViewerEntry): Promise<void> {
  const access = {
    server: location.origin,
    classId: account.room_id,
    appId: account.app_id,
    userId: viewer.user_id,
    signature: account.sign,
  };
  let isOver = false;
  let board: TEduBoard | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const size = new ResizeObserver(() => board?.resize());
  onScopeDispose(() => {
    isOver = true;
    size.disconnect();
    clearTimeout(timer);
    board?.destroy();
  });

  async function read(after: number): Promise<HistoryAnswer> {
    const response = await fetch(`${boardAddress(access)}/records?after=${after}`, {
      headers: boardHeaders(access),
    });
    if (!response.ok) throw new Error(`The board's history answered ${response.status}`);
    return response.json();
  }

  /** Asked before the board reads the whole history, so that nothing falls between the two. */
  let last: number | undefined;
  async function look(): Promise<void> {
    const isFirst = last === undefined;
    const answer = await read(last ?? Number.MAX_SAFE_INTEGER).catch(() => undefined);
    if (isOver) return;
    if (answer) last = answer.last;
    if (answer && isFirst) {
      board = new TEduBoard({
        id,
        ...{ classId: access.classId, sdkAppId: Number(access.appId), userId: access.userId },
        ...{ userSig: access.signature, server: access.server },
        styleConfig: { globalBackgroundColor: '#18191F', config: { ratio: '16:9' } },
      });
      size.observe(document.getElementById(id)!);
      board.setDrawEnable(false);
      board.showVideoControl(false);
      board.setDataSyncEnable(false);
    } else answer?.records.forEach((record) => board?.addSyncData(record));
    timer = setTimeout(() => void look(), answer ? LOOK_MS : RETRY_MS);
  }
  await look();
}
