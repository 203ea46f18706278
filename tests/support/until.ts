const LIMIT_MS = 40_000;

/** What `ask` gives as soon as it gives something. */
export async function until<Value>(ask: () => Value | Promise<Value>): Promise<NonNullable<Value>> {
  const limit = Date.now() + LIMIT_MS;
  for (;;) {
    const value = await ask();
    if (value) return value;
    if (Date.now() > limit) throw new Error(`Still not so: ${ask}`);
    await new Promise((done) => setTimeout(done, 10));
  }
}
