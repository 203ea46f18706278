/** What other threads want of a document's reader, in memory that they share with it. */

/** Named in the refusal's text. */
export const MOST_PAGES = 2000;

/** 1: the reader stops, so that another document gets its turn. */
const PAUSE = 0;
/** The page that was shown last: the reader goes on behind it when nobody waits. */
const SHOWN_PAGE = 1;
/** Here and behind it, by page, how much it is awaited. */
const PAGES = 2;
/** Rows ask for many pages at once: what a board or view shows comes before them. */
const SHOWN_LEAD = 1e9;

const newOrders = (): Int32Array =>
  new Int32Array(new SharedArrayBuffer((PAGES + MOST_PAGES + 1) * Int32Array.BYTES_PER_ELEMENT));

/** Of earlier orders the pages hold that are awaited. */
export function beginOrders(orders = newOrders()): Int32Array {
  orders[PAUSE] = 0;
  return orders;
}

export const pause = (orders: Int32Array) => void (orders[PAUSE] = 1);
export const isPaused = (orders?: Int32Array) => orders?.[PAUSE] === 1;

/** Whoever still waits says so each second: a page that nobody waits for any more comes later. */
export function awaitPage(orders: Int32Array, page: number, isInRow: boolean): void {
  const second = Math.ceil(performance.now() / 1000);
  const urgency = isInRow ? second : SHOWN_LEAD + second;
  // A row has the page, too, that is shown.
  orders[PAGES + page] = Math.max(orders[PAGES + page] ?? 0, urgency);
  if (!isInRow) orders[SHOWN_PAGE] = page;
}

/** Takes the picture that is drawn next out of those that are left; "3_1" belongs to page 3. */
export function takeNext(left: string[], orders?: Int32Array): string {
  const urgencyOf = (name: string) => orders?.[PAGES + parseInt(name)] ?? 0;
  const most = Math.max(...left.map(urgencyOf));
  const isNext = (name: string) =>
    most > 0 ? urgencyOf(name) === most : parseInt(name) > (orders?.[SHOWN_PAGE] ?? 0);
  return left.splice(Math.max(0, left.findIndex(isNext)), 1)[0]!;
}
