import { wait } from '@common/wait';

const LIMIT_MS = 40_000;

/** What `ask` gives as soon as it gives something. */
export async function until<Value>(ask: () => Value | Promise<Value>): Promise<NonNullable<Value>> {
  const limit = Date.now() + LIMIT_MS;
  for (;;) {
    const value = await ask();
    if (value) return value;
    if (Date.now() > limit) throw new Error(`Still not so: ${ask}`);
    await wait(10);
  }
}

/** For waits without an end of their own: what `action` gives, or an error that names what never came. */
export async function inTime<Value>(
  what: string,
  action: Promise<Value>,
  limitMs = LIMIT_MS,
): Promise<Value> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(`Not within ${limitMs / 1000} s: ${what}`)), limitMs);
  });
  try {
    return await Promise.race([action, end]);
  } finally {
    clearTimeout(timer);
  }
}
