import { isUnanswered, untilAnswered } from '@foundation/http';

interface Rules<Order> {
  /** Whom the order is about; undefined: all students. */
  memberOf(order: Order): string | undefined;
  save(order: Order): Promise<unknown>;
  /** False once somebody has ordered otherwise. */
  holds(order: Order): boolean;
  onStored(order: Order): void;
  /** `newer` orders, about some members each, are heard but not stored yet. */
  onRefused(order: Order, refusal: unknown, newer: readonly Order[]): Promise<void>;
}

/**
 * The room obeys an order at once; this brings it to the server. One goes after another, so that the server
 * ends with what the room heard last, and a failure concerns only the latest order about its members: without
 * an answer it is said again, a refusal is taken back.
 */
export function storeOrders<Order>(rules: Rules<Order>): (order: Order) => Promise<void> {
  /** Oldest first; the first one is on its way. */
  let orders: Order[] = [];
  const replaces = (newer: Order, older: Order) =>
    [undefined, rules.memberOf(older)].includes(rules.memberOf(newer));
  const newerThan = (order: Order) => orders.slice(orders.indexOf(order) + 1);
  const isLatest = (order: Order) => !newerThan(order).some((newer) => replaces(newer, order));

  async function settle(order: Order): Promise<void> {
    try {
      await untilAnswered(
        () => rules.save(order),
        () => isLatest(order) && rules.holds(order),
      );
      if (isLatest(order)) rules.onStored(order);
    } catch (failure) {
      if (isLatest(order) && !isUnanswered(failure)) await rules.onRefused(order, failure, newerThan(order));
    }
  }

  return async function store(order) {
    const isBusy = orders.length > 0;
    orders = [...orders.filter((older, index) => index === 0 || !replaces(order, older)), order];
    if (isBusy) return;
    while (orders[0] !== undefined) {
      await settle(orders[0]).catch(() => {});
      orders = orders.slice(1);
    }
  };
}
