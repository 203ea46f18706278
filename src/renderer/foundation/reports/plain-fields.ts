/** Makes errors serialisable: their message is not enumerable, so a plain copy would lose it. */
export function plainFields<Value>(value: Value): Value | Record<string, unknown> {
  return value instanceof Error ? { ...value, message: value.message } : value;
}
