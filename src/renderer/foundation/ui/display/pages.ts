/** Page numbers to offer; `null` stands for the pages left out between two of them. */
export function offeredPages(current: number, count: number): (number | null)[] {
  const range = (first: number, last: number) =>
    Array.from({ length: last - first + 1 }, (_, index) => first + index);

  if (count <= 7) return range(1, count);
  const first = Math.min(Math.max(current - 2, 2), count - 5);
  const before = first > 2 ? [null] : [];
  const after = first + 5 < count ? [null] : [];
  return [1, ...before, ...range(first, first + 4), ...after, count];
}
