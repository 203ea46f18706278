import type { Texts } from './zh';

export type Language = 'zh' | 'en';

/** Every key that `t` knows: `confirm`, or `c_colors.red` for a text inside a group. */
export type TextKey = {
  [Key in keyof Texts]: Texts[Key] extends string ? Key : `${Key}.${keyof Texts[Key] & string}`;
}[keyof Texts];

export type TextValues = Record<string, string | number>;

function findText(texts: object, path: string[]): string | undefined {
  let found: unknown = texts;
  for (const name of path) {
    if (typeof found !== 'object' || found === null || !Object.hasOwn(found, name)) return undefined;
    found = (found as Record<string, unknown>)[name];
  }
  return typeof found === 'string' ? found : undefined;
}

/** The text of a key, filled. A key that the table doesn't hold is its own text. */
export function translate(texts: Texts, key: string, values?: TextValues): string {
  return fill(findText(texts, [key]) ?? findText(texts, key.split('.')) ?? key, values);
}

/** Puts values in the place of `{name}` and `${name}`. Placeholders without a value stay as they are. */
export function fill(text: string, values: TextValues = {}): string {
  return text.replace(/\$?\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}
