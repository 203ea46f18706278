/*
 * Translates between three forms of the beauty settings: strengths by item id, the parameters the
 * plug-in takes, and the grouped record kept in `LocalStore`. All of them are driven by
 * `BEAUTY_GROUPS`, so an item missing there is neither read, stored nor sent.
 */
import { LocalStore } from '@foundation/settings';
import { BEAUTY_GROUPS, FILTER, PARAMETER, type BeautyItem, type Strengths } from './beauty-items';

type Fields = Record<string, unknown>;
const FULL = 100;
const ITEMS = BEAUTY_GROUPS.flatMap(({ items }) => items);
const SINGLES = ITEMS.filter(({ parts, lutImg }) => !parts && !lutImg);

const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value !== null ? (value as Fields) : {};
/**
 * Anything that is no number counts as 0, and the rest is held within 0 to 100: 900 becomes 100.
 */
const strengthOf = (value: unknown) => Math.min(FULL, Math.max(0, Number(value) || 0));
/**
 * Filters share one key within their group, so the stored `lutImg` has to tell which of them is
 * meant.
 */
const storedKey = ({ id, lutImg }: BeautyItem) => (lutImg ? FILTER : id);

/** Parameters of the plug-in. A single adjustment adds its share of what a template leaves. */
export function parametersOf(strengths: Strengths): Record<string, number | string> {
  const values = Object.fromEntries(SINGLES.map(({ id }) => [id, strengths[id] ?? 0]));
  const template = ITEMS.find(({ id, parts }) => parts && strengths[id]);
  for (const [name, most] of Object.entries(template?.parts ?? {})) {
    const base = Math.floor((strengths[template!.id]! * most) / FULL);
    const key = PARAMETER + name;
    // With `ziran` at 70, `face_smooth` has a base of 70 × 60 / 100 = 42; a single adjustment of
    // 50 adds half of the remaining 58, giving 71. The sum can't pass 100.
    values[key] = base + Math.floor(((values[key] ?? 0) * (FULL - base)) / FULL);
  }
  const filter = ITEMS.find(({ id, lutImg }) => lutImg && strengths[id]);
  return {
    ...values,
    ...(filter ? { 'beauty.lut_path': `res/external_lut/${filter.lutImg}` } : {}),
    [FILTER]: filter ? strengths[filter.id]! : 0,
  };
}

/** Undefined until the teacher has chosen any. */
export function readBeauty(): Strengths | undefined {
  const stored = LocalStore.getSingleData('beautyConfig');
  if (!stored) return undefined;
  const strengths: Strengths = {};
  for (const { key, items } of BEAUTY_GROUPS) {
    const group = fieldsOf(fieldsOf(stored)[key]);
    for (const item of items) {
      // An entry without `lutImg` counts as the group's first filter. In the other groups both
      // sides are undefined, so every item passes the comparison.
      const { data, lutImg = items[0]?.lutImg } = fieldsOf(group[storedKey(item)]);
      if (lutImg === item.lutImg && strengthOf(data)) strengths[item.id] = strengthOf(data);
    }
  }
  return strengths;
}

export function storeBeauty(strengths: Strengths): void {
  const groups = BEAUTY_GROUPS.map(({ key, items }) => {
    const used = items.filter(({ id }) => strengths[id]);
    const entries = used.map((item) => {
      const data = strengths[item.id];
      return [storedKey(item), item.lutImg ? { data, lutImg: item.lutImg } : { data }];
    });
    return [key, Object.fromEntries(entries)];
  });
  // Groups without a used item are stored as empty records, so switching everything off reads back
  // as `{}` and not as undefined.
  LocalStore.setData({ beautyConfig: Object.fromEntries(groups) });
}

/** The strengths last used of templates and filters. */
export const readRemembered = (): Strengths =>
  Object.fromEntries(
    Object.entries(fieldsOf(LocalStore.getSingleData('customTypeDefault'))).map(([id, value]) => [
      id,
      strengthOf(value),
    ]),
  );
