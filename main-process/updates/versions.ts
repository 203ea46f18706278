/** Negative when `one` is older than `other`; the parts are compared as numbers. */
export function compareVersions(one: string, other: string): number {
  const others = other.split('.').map(Number);
  const ones = one.split('.').map(Number);
  for (let part = 0; part < Math.max(ones.length, others.length); part += 1) {
    const difference = (ones[part] || 0) - (others[part] || 0);
    if (difference !== 0) return difference;
  }
  return 0;
}
