import { reactive } from 'vue';

/** One order at a time about each person: a second press is none. The service tells what went wrong. */
export function useOrders() {
  const busy = reactive(new Set<string>());
  async function order(id: string, send: () => Promise<unknown>): Promise<void> {
    if (busy.has(id)) return;
    busy.add(id);
    await send().catch(() => {});
    busy.delete(id);
  }
  return { busy, order };
}
