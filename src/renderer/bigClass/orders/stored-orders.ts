import { isUnanswered, untilAnswered } from '@foundation/http';

/** Whoever enters within this time hears the order itself. */
const PROMPT_MS = 2000;

interface Rules<Order> {
  /** Whom the order is about; undefined: all students. */
  memberOf(order: Order): string | undefined;
  save(order: Order): Promise<unknown>;
  /** False once somebody has ordered otherwise. */
  holds(order: Order): boolean;
  onStored(order: Order): void;
  /** Says it once more to the room. */
  repeat(order: Order): void;
  /** Tells the room what the server holds instead. */
  onRefused(order: Order, refusal: unknown): Promise<void>;
}

/**
 * The room obeys an order at once; this brings it to the server. Orders about the same member go one after
 * another, so that the server ends with what the room heard last, and a failure concerns only the latest of
 * them: without an answer it is said again, a refusal is taken back.
 */
export function storeOrders<Order extends object>(rules: Rules<Order>): (order: Order) => Promise<void> {
  /** Not stored yet, oldest first. */
  let orders: readonly Order[] = [];
  const ends = new WeakMap<Order, Promise<void>>();
  const heardAt = new WeakMap<Order, number>();
  const replaces = (newer: Order, older: Order) =>
    [undefined, rules.memberOf(older)].includes(rules.memberOf(newer));
  const newerThan = (order: Order) => orders.slice(orders.indexOf(order) + 1);
  const isLatest = (order: Order) => !newerThan(order).some((newer) => replaces(newer, order));

  /** An order to all, said again, overrides newer ones to single members: these are repeated after it. */
  function repeatNewer(order: Order): void {
    if (rules.memberOf(order) === undefined) newerThan(order).forEach(rules.repeat);
  }

  async function settle(order: Order): Promise<void> {
    try {
      await untilAnswered(
        () => rules.save(order),
        () => isLatest(order) && rules.holds(order),
      );
      if (!isLatest(order)) return;
      rules.onStored(order);
      // Whoever entered before it was stored knows nothing of it.
      if (Date.now() - heardAt.get(order)! > PROMPT_MS) {
        rules.repeat(order);
        repeatNewer(order);
      }
    } catch (failure) {
      if (!isLatest(order) || isUnanswered(failure)) return;
      await rules.onRefused(order, failure);
      repeatNewer(order);
    }
  }

  return async function store(order) {
    heardAt.set(order, Date.now());
    const earlier = orders.filter((older) => replaces(order, older) || replaces(older, order));
    const turn = Promise.all(earlier.map((older) => ends.get(older)));
    orders = [...orders, order];
    const end = turn.then(() => (isLatest(order) ? settle(order) : undefined)).catch(() => {});
    ends.set(order, end);
    await end;
    orders = orders.filter((one) => one !== order);
  };
}
