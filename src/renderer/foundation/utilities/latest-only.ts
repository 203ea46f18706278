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

/**
 * For lists that are loaded again and again: a late answer doesn't take the place of a newer one, but while the
 * newer question has none it counts. `const isNews = begin(); const list = await ask(); if (isNews()) show(list);`
 */
export function newestAnswer(): () => () => boolean {
  let asked = 0;
  let shown = 0;
  return () => {
    const own = ++asked;
    return () => {
      if (own < shown) return false;
      shown = own;
      return true;
    };
  };
}
