/** Errors keep their words, which a copy of their fields would lose; anything else stays as it is. */
export function plainFields<Value>(value: Value): Value | Record<string, unknown> {
  return value instanceof Error ? { ...value, message: value.message } : value;
}
