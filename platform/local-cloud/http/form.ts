import type { Fields, FieldValue } from '../contract';
import { MOST_PARTS } from '../read-json';

/** Nested form fields: `ids[0]=a`, `user[name]=b`, `rows[0][id]=c`, `names[]=d`. */

const DEEPEST = 12;

type Branch = Map<string, string | Branch>;

function partsOf(name: string): string[] {
  const open = name.indexOf('[');
  if (open <= 0 || !name.endsWith(']')) return [name];
  return [name.slice(0, open), ...name.slice(open + 1, -1).split('][', DEEPEST - 1)];
}

function put(root: Branch, parts: string[], value: string): void {
  const last = parts.pop()!;
  let branch = root;
  for (const part of parts) {
    const key = part || String(branch.size);
    let next = branch.get(key);
    if (!(next instanceof Map)) branch.set(key, (next = new Map()));
    branch = next;
  }
  branch.set(last || String(branch.size), value);
}

/** A branch is a list when its keys are exactly 0, 1, 2 … */
function harvest(branch: Branch): FieldValue {
  const value = (entry: string | Branch) => (typeof entry === 'string' ? entry : harvest(entry));
  const indices = Array.from({ length: branch.size }, (_, index) => branch.get(String(index)));
  if (indices.every((entry) => entry !== undefined)) return indices.map((entry) => value(entry!));
  return toFields(branch);
}

// Object.fromEntries defines own properties, so a field named "__proto__" stays plain data.
const toFields = (branch: Branch): Fields =>
  Object.fromEntries(
    [...branch].map(([key, entry]) => [key, typeof entry === 'string' ? entry : harvest(entry)]),
  );

/** Throws for more parts of names than any client sends. */
export function decodeFields(entries: Iterable<[string, string]>): Fields {
  const root: Branch = new Map();
  let count = 0;
  for (const [name, value] of entries) {
    const parts = partsOf(name);
    count += parts.length;
    if (count > MOST_PARTS) throw new RangeError(`More than ${MOST_PARTS} parts of names`);
    put(root, parts, value);
  }
  return toFields(root);
}

/** JSON bodies look to the handlers like forms: every value is text. */
export function textFields(value: unknown): FieldValue {
  if (value === null || value === undefined) return '';
  if (Array.isArray(value)) return value.map(textFields);
  if (typeof value === 'object') {
    return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, textFields(entry)]));
  }
  return String(value);
}
