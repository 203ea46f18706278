import { ref } from 'vue';
import type { LiveConnection } from './live-connection';
import { t } from './texts';
import type { ViewerRequests } from './wire';

type Act = {
  [Op in keyof ViewerRequests]: ViewerRequests[Op] extends undefined ? Op : never;
}[keyof ViewerRequests];

/** A press that asks the platform for something: once at a time, and a refusal is shown. */
export function useAct(live: LiveConnection) {
  const problem = ref('');
  const isBusy = ref(false);

  async function run(ask: () => Promise<unknown>): Promise<void> {
    if (isBusy.value) return;
    isBusy.value = true;
    problem.value = '';
    try {
      await ask();
    } catch (error) {
      problem.value =
        (live.link.value === 'connected' && error instanceof Error && error.message) || t('failed');
    } finally {
      isBusy.value = false;
    }
  }

  return { problem, isBusy, run, act: (op: Act) => run(() => live.ask(op)) };
}
