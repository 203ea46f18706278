/**
 * The value of a JSON text, undefined when it is none; anything but a text stands for itself. Texts from outside or
 * from an older version can be of another type than `Expected`.
 */
export function parsedJson<Expected>(text: unknown): Partial<Expected> | null | undefined {
  if (typeof text !== 'string') return text as Partial<Expected> | null | undefined;
  try {
    return JSON.parse(text) as Partial<Expected> | null;
  } catch {
    return undefined;
  }
}
