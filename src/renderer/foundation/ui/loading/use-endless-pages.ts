import { useInfiniteScroll } from '@vueuse/core';
import { listOf } from '@common/wire-numbers';
import { onMounted, ref, shallowRef, type Ref } from 'vue';
import { failureText } from '../../http/http-failure';
import { toast } from '../toast/toast';
import { useRecovery } from './use-recovery';

interface Page<Row> {
  list: Row[];
  total: number;
}

/** A list that loads its next page when its end comes into view. Without `failure` the view itself tells of one. */
export function useEndlessPages<Row>(
  body: Ref<HTMLElement | null>,
  ask: (page: number) => Promise<Page<Row>>,
  failure?: () => string,
) {
  const rows = shallowRef<Row[]>([]);
  const total = ref(0);
  const isLoading = ref(false);
  const hasAnswer = ref(false);
  const hasFailed = ref(false);
  let page = 0;

  async function loadNext(): Promise<void> {
    if (isLoading.value) return;
    isLoading.value = true;
    try {
      const answer = await ask(page + 1);
      const list = listOf(answer.list);
      page += 1;
      rows.value = [...rows.value, ...list];
      // An empty page is the end, whatever the server counts.
      total.value = list.length > 0 ? Number(answer.total) : rows.value.length;
      hasAnswer.value = true;
      hasFailed.value = false;
    } catch (error) {
      if (failure && !hasFailed.value) toast.error(`${failure()}: ${failureText(error)}`);
      hasFailed.value = true;
    } finally {
      isLoading.value = false;
    }
  }

  onMounted(loadNext);
  useRecovery(() => hasFailed.value, loadNext);
  useInfiniteScroll(body, loadNext, {
    distance: 40,
    // At its end the list asks without a pause: not while the server is out of reach.
    canLoadMore: () => hasAnswer.value && !hasFailed.value && rows.value.length < total.value,
  });

  return { rows, total, isLoading, hasAnswer, hasFailed, loadNext };
}
