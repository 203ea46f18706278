import { ref } from 'vue';
import { failureText } from '@foundation/http';
import { useRecovery } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities';

/** State of the row below an infinitely scrolled list. */
export const LoadingRows = { NOTHING: -1, LOADING: 0, NO_MORE: 1, FAILED: 2 } as const;
export type LoadingRow = (typeof LoadingRows)[keyof typeof LoadingRows];

/**
 * Loads a list page by page. `add` takes a page in, the first one in place of the old list, and says
 * whether more can follow.
 */
export function usePages<Answer>(
  load: (page: number) => Promise<Answer>,
  add: (answer: Answer, isFirst: boolean) => boolean,
) {
  const loadingRow = ref<LoadingRow>(LoadingRows.NOTHING);
  /** In the user's words; stays while the page is asked for again. */
  const failure = ref('');
  let page = 0;
  const begin = latestOnly();

  function take(answer: Answer): void {
    const canFollow = add(answer, page === 0);
    page += 1;
    failure.value = '';
    loadingRow.value = canFollow ? LoadingRows.NOTHING : LoadingRows.NO_MORE;
  }

  async function scrollLoad(): Promise<void> {
    if (loadingRow.value === LoadingRows.LOADING || loadingRow.value === LoadingRows.NO_MORE) return;
    const isLatest = begin();
    loadingRow.value = LoadingRows.LOADING;
    try {
      const answer = await load(page + 1);
      if (isLatest()) take(answer);
    } catch (error) {
      if (!isLatest()) return;
      failure.value = failureText(error);
      loadingRow.value = LoadingRows.FAILED;
    }
  }

  /** Starts again, with the first page where it is there already. */
  function restart(first?: Answer): void {
    begin();
    page = 0;
    failure.value = '';
    loadingRow.value = LoadingRows.NOTHING;
    if (first !== undefined) take(first);
  }

  useRecovery(() => failure.value !== '', scrollLoad);
  return { loadingRow, failure, scrollLoad, restart };
}
