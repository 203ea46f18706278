/** Page numbers to offer; `null` stands for the pages left out between two of them. */
export function offeredPages(current: number, count: number): (number | null)[] {
  const range = (first: number, last: number) =>
    Array.from({ length: last - first + 1 }, (_, index) => first + index);

  if (count <= 7) return range(1, count);
  if (current < 5) return [...range(1, 5), null, count];
  if (current > count - 4) return [1, null, ...range(count - 4, count)];
  return [1, null, ...range(current - 1, current + 1), null, count];
}
