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

/** Translates a key and fills its placeholders. An unknown key is returned as the text. */
export function translate(texts: Texts, key: string, values?: TextValues): string {
  return fill(findText(texts, [key]) ?? findText(texts, key.split('.')) ?? key, values);
}

/** Replaces the placeholders `{name}` and `${name}`; those without a value stay. */
export function fill(text: string, values: TextValues = {}): string {
  return text.replace(/\$?\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}
