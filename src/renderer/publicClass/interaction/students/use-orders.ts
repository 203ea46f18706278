import { reactive } from 'vue';
import { leaveTrace } from '@foundation/http';

/** One order at a time about each person: a second press is none. The service tells what went wrong. */
export function useOrders() {
  const busy = reactive(new Set<string>());
  async function order(id: string, send: () => Promise<unknown>): Promise<void> {
    if (busy.has(id)) return;
    busy.add(id);
    await send().catch(leaveTrace);
    busy.delete(id);
  }
  return { busy, order };
}
