/*
 * Asks the class window for the members and compares their number with the server's. Three things
 * lead to a load: an empty list at the start, the user's own refresh, and a differing count that
 * comes with the server's flag. All go through one function that sends the request and waits for
 * its answer, but the pause between refreshes binds the user alone. Odd or empty data is reported
 * as well.
 */
import { useIntervalFn } from '@vueuse/core';
import { ref, watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { useRootStore } from '@classroom/store';
import { t } from '@foundation/language';
import { bigClassKpiReport } from '@foundation/reports';
import { toast } from '@foundation/ui';
import { useSubWindow } from '../sub-window';
import { askClass } from './requests';
import { memberText } from './texts';

const SHORTEST_PAUSE_MS = 10_000;
const SPIN_END_MS = 600;
/** A class window that is loaded anew answers no earlier question. */
const ANSWER_PATIENCE_MS = 30_000;
const COUNT_INTERVAL_MS = 10_000;
const FIRST_TRIES = 3;

const report = (topic: string, report_content: string) =>
  bigClassKpiReport({ api_msg: `【学员列表】${topic}`, report_content });

/** Keeps the list equal to the server's: asks anew while it is empty at first, and when the counts differ. */
export function useRefresh(presentIds: () => readonly string[]) {
  const { ipc, services: copy } = useSubWindow();
  const root = useRootStore();
  const isRefreshing = ref(false);
  // The first refresh is never too early, whatever the clock shows.
  let lastStart = -Infinity;

  /** False when the class could not get the members. */
  function loadMembers(): Promise<boolean> {
    copy.refresh();
    // Whichever comes first settles the promise, the answer or the `false` of the timer; the later
    // one changes nothing. The listener is in place before the question goes out.
    const answer = new Promise<boolean>((resolve) => {
      ipc.registerIpcEventOnce('REFRESH_USERS', resolve);
      setTimeout(resolve, ANSWER_PATIENCE_MS, false);
    });
    askClass({ type: 'REFRESH_USERS' });
    return answer;
  }

  async function refresh(): Promise<void> {
    const start = steadyNow();
    if (start - lastStart <= SHORTEST_PAUSE_MS) {
      toast.error(t('operationFrequentyMsg'));
      return;
    }
    isRefreshing.value = true;
    if (await loadMembers()) {
      // Set on success alone, so a failed refresh may be repeated at once. The pause runs from the
      // start of the request, not from its answer.
      lastStart = start;
      toast.success(t('refreshSuccessfully'));
    } else toast.error(memberText('refreshFailed'));
    setTimeout(() => (isRefreshing.value = false), SPIN_END_MS);
  }

  async function fillEmptyList(): Promise<void> {
    await copy.ready;
    // The list is looked at again before each try, so the loop ends as soon as somebody is in it.
    for (let tries = 0; tries < FIRST_TRIES && presentIds().length === 0; tries += 1) await loadMembers();
  }
  void fillEmptyList();

  const counting = useIntervalFn(() => askClass({ type: 'GET_ONLINE_USERS_NUMBER' }), COUNT_INTERVAL_MS);
  watch(
    () => root.afterClass,
    (isOver) => (isOver ? counting.pause() : counting.resume()),
    { immediate: true },
  );

  endWithScope(
    ipc.registerIpcEvent('GET_ONLINE_USERS_NUMBER', ({ online_user_num: count, list, online_gray }) => {
      const ids = presentIds();
      // The ids are compared just to describe a difference in the report; equal counts end here.
      if (count === ids.length) return;
      const missing = list.filter((id) => !ids.includes(id));
      const surplus = ids.filter((id) => !list.includes(id));
      report(
        '在线人数不统一',
        `curLen:${ids.length},dataLen:${count},diffList【接口数据与前端数据差值】:${missing},diffIds【前端数据与接口数据差值】:${surplus}`,
      );
      if (online_gray) void loadMembers();
    }),
    ipc.registerIpcEvent('member-list-initialized', (state) => {
      const { users } = (state['shareModules/usersModule'] ?? {}) as { users?: object };
      const paths = JSON.stringify(Object.keys(state));
      const count = Object.keys(users ?? {}).length;
      report('初始化', `data:${paths},usersLen:${count},msg:成功接收到初始化数据`);
    }),
    ipc.registerIpcEvent('user-module-update', (change) => {
      // The message may be of another kind, without `commit`. Of the rest, an `initUsers` that
      // brings no users is worth a report.
      if (!('commit' in change) || !change.commit.endsWith('/initUsers')) return;
      if (Object.keys(change.payload ?? {}).length > 0) return;
      report('刷新', `data:${JSON.stringify(change)},msg:同步users数据异常`);
    }),
  );

  return { isRefreshing, refresh };
}
