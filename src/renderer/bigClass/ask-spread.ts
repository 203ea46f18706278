const ASK_SPREAD_MS = 5000;

/** A random delay: what concerns the whole class isn't to make all members ask the server at the same moment. */
export const askSpread = (): number => Math.random() * ASK_SPREAD_MS;
