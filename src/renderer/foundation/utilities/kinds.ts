export { isVNode as isViewNode } from 'vue';

export const typeChecks = {
  /** Neither null nor a list. */
  isObject: (value: unknown): value is Record<string, unknown> =>
    typeof value === 'object' && value !== null && !Array.isArray(value),
  isFunction: (value: unknown): value is (...values: never[]) => unknown => typeof value === 'function',
  isNumber: (value: unknown): value is number => typeof value === 'number',
  isString: (value: unknown): value is string => typeof value === 'string',
  isArray: (value: unknown): value is unknown[] => Array.isArray(value),
};

/** Whether nothing of it would travel: keys without a value count as none. */
export function isEmptyObject(value: unknown): boolean {
  return JSON.stringify(value) === '{}';
}
