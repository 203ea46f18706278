import { ref } from 'vue';
import { failureText } from '../../http/http-failure';
import { latestOnly } from '../../utilities/latest-only';
import { useRecovery } from './use-recovery';

/**
 * Loads a view's content, again when asked: only the latest answer counts, and after a failure it is repeated as
 * soon as it can. `clear` takes away what must not stay beside a failure.
 *
 *     const { isLoading, failure, load } = useLoad(() => lesson.getCourseList(), (courses) => …);
 */
export function useLoad<Answer>(
  ask: () => Promise<Answer>,
  show: (answer: Answer) => void,
  clear = () => {},
) {
  const isLoading = ref(false);
  /** In the user's words; empty after a success. */
  const failure = ref('');
  const begin = latestOnly();

  /** False when the answer did not count: it failed, or a later request has overtaken it. */
  async function load(): Promise<boolean> {
    const isLatest = begin();
    isLoading.value = true;
    try {
      const answer = await ask();
      if (!isLatest()) return false;
      show(answer);
      failure.value = '';
    } catch (error) {
      const text = failureText(error);
      if (!isLatest()) return false;
      failure.value = text;
      clear();
    }
    isLoading.value = false;
    return failure.value === '';
  }

  useRecovery(() => failure.value !== '', load);
  return { isLoading, failure, load };
}
