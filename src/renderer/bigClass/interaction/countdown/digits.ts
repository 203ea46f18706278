/** The four digits of a time, "05:00", and how far each counts. */
export const HIGHEST = [5, 9, 5, 9];

type Digits = [number, number, number, number];

export function digitsOf(seconds: number): Digits {
  const left = Math.max(0, seconds);
  const [minutes, rest] = [Math.floor(left / 60), left % 60];
  return [Math.floor(minutes / 10), minutes % 10, Math.floor(rest / 10), rest % 10];
}

const secondsOf = ([m1, m0, s1, s0]: Digits): number => 60 * (10 * m1 + m0) + 10 * s1 + s0;

/** One step up or down; behind the highest comes 0. */
export function turn(seconds: number, position: number, step: 1 | -1): number {
  const digits = digitsOf(seconds);
  const count = HIGHEST[position]! + 1;
  digits[position] = (digits[position]! + step + count) % count;
  return secondsOf(digits);
}
