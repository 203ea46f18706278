import { useEventListener } from '@vueuse/core';
import { onScopeDispose, ref } from 'vue';
import { parsedJson } from '@common/parsed-json';
import { TEduBoard } from '@platform/whiteboard';
import type { LiveConnection } from '../live-connection';
import { t } from '../texts';
import type { ViewerEntry } from '../wire';

const RETRY_MS = 3000;
/** Waits before the next tries with a page that has failed. */
const PAGE_RETRY_MS = [3000, 10_000, 30_000];
/** States of a document's page; all others are failures. */
const PageStates = { loading: 1, loaded: 2 } as const;

/** The teachers' whiteboard to look at: its history, and then what they draw. Gives how far its page is. */
export function followBoard(id: string, live: LiveConnection, { account, viewer }: ViewerEntry) {
  const board = new TEduBoard({
    id,
    classId: account.room_id,
    sdkAppId: Number(account.app_id),
    userId: viewer.user_id,
    userSig: account.sign,
    server: location.origin,
    nameOfPage: (page, count) => t('pageOf', { page, count }),
    styleConfig: { globalBackgroundColor: '#18191F', config: { ratio: '16:9' } },
  });
  board.setDrawEnable(false);
  board.setDataSyncEnable(false);
  board.showVideoControl(false);
  live.onBoardRecord((record) => board.addSyncData(parsedJson<object>(record) ?? {}));

  let retry: ReturnType<typeof setTimeout> | undefined;
  function refreshLater(pause: number | undefined): void {
    clearTimeout(retry);
    if (pause !== undefined) retry = setTimeout(() => board.refresh(), pause);
  }
  board.on('TEB_ERROR', () => refreshLater(RETRY_MS));

  const page = ref<'loading' | 'loaded' | 'failed'>('loaded');
  let pauses = [...PAGE_RETRY_MS];
  function followPage(status: number): void {
    if (status === PageStates.loading) page.value = 'loading';
    else if (status === PageStates.loaded) page.value = 'loaded';
    else {
      page.value = 'failed';
      refreshLater(pauses.shift());
    }
  }
  board.on('TEB_GOTOBOARD', () => {
    // A document's page tells after this that it loads.
    page.value = 'loaded';
    pauses = [...PAGE_RETRY_MS];
  });
  board.on('TEB_H5PPT_STATUS_CHANGED', followPage);
  board.on('TEB_IMAGE_STATUS_CHANGED', followPage);
  useEventListener(window, 'online', () => page.value === 'failed' && board.refresh());

  const size = new ResizeObserver(() => board.resize());
  size.observe(document.getElementById(id)!);
  onScopeDispose(() => {
    clearTimeout(retry);
    size.disconnect();
    board.destroy();
  });
  return page;
}
