import { isUnanswered, leaveTrace, untilAnswered } from '@foundation/http';

interface Rules<Order> {
  /** Whom the order is about; undefined: all students. */
  memberOf(order: Order): string | undefined;
  save(order: Order): Promise<unknown>;
  /** False once somebody has ordered otherwise. */
  holds(order: Order): boolean;
  onStored(order: Order): void;
  onRefused(refusal: unknown): void;
}

/**
 * The room obeys an order at once; this brings it to the server. Orders about the same member go one after
 * another, so that the server ends with what the room heard last, and a failure concerns only the latest of
 * them: without an answer it is sent again.
 */
export function storeOrders<Order extends object>(rules: Rules<Order>): (order: Order) => Promise<void> {
  /** Not stored yet, oldest first. */
  let orders: readonly Order[] = [];
  const ends = new WeakMap<Order, Promise<void>>();
  const replaces = (newer: Order, older: Order) =>
    [undefined, rules.memberOf(older)].includes(rules.memberOf(newer));
  const isLatest = (order: Order) =>
    !orders.slice(orders.indexOf(order) + 1).some((newer) => replaces(newer, order));

  async function settle(order: Order): Promise<void> {
    try {
      await untilAnswered(
        () => rules.save(order),
        () => isLatest(order) && rules.holds(order),
      );
      if (isLatest(order)) rules.onStored(order);
    } catch (failure) {
      if (isLatest(order) && !isUnanswered(failure)) rules.onRefused(failure);
    }
  }

  return async function store(order) {
    const earlier = orders.filter((older) => replaces(order, older) || replaces(older, order));
    const turn = Promise.all(earlier.map((older) => ends.get(older)));
    orders = [...orders, order];
    const end = turn.then(() => (isLatest(order) ? settle(order) : undefined)).catch(leaveTrace);
    ends.set(order, end);
    await end;
    orders = orders.filter((one) => one !== order);
  };
}
