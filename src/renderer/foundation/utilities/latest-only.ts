/**
 * For questions whose older answers no longer count:
 * `const isLatest = begin(); const answer = await ask(); if (!isLatest()) return;`
 */
export function latestOnly(): () => () => boolean {
  let latest = 0;
  return () => {
    const own = ++latest;
    return () => own === latest;
  };
}
