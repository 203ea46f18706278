/** Matrices and outlines of PDF pages as markup. */

export type Matrix = number[];

export const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0];

/**
 * The second matrix applies first: multiplying by [1, 0, 0, 1, x, y] moves by x and y in the first
 * matrix's own coordinates, giving an offset of a*x + c*y + e across.
 */
export function multiply([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix {
  return [
    a! * g! + c! * h!,
    b! * g! + d! * h!,
    a! * i! + c! * j!,
    b! * i! + d! * j!,
    a! * k! + c! * l! + e!,
    b! * k! + d! * l! + f!,
  ];
}

export const short = (value: number) => String(Math.round(value * 1e4) / 1e4);
export const transform = (matrix: Matrix) => `transform="matrix(${matrix.map(short).join(' ')})"`;

/** Moves, lines, curves and ends, each with its numbers. */
export function pathText(data: ArrayLike<number> | undefined): string {
  const letters = ['M', 'L', 'C', 'Z'];
  const lengths = [2, 2, 6, 0];
  let text = '';
  // The index moves on inside the loop: past a kind, then past its numbers. A kind beyond 3 takes
  // no numbers and writes nothing.
  for (let index = 0; data && index < data.length;) {
    const kind = data[index++]!;
    const numbers = Array.from({ length: lengths[kind] ?? 0 }, () => short(data[index++]!));
    text += (letters[kind] ?? '') + numbers.join(' ');
  }
  return text;
}
