import { vi } from 'vitest';

/** Longer default timeouts, for busy machines; they cost time only when a test fails. */
const PATIENCE_MS = 20_000;

const { waitFor, waitUntil } = vi;
type WaitOptions = Parameters<typeof waitFor>[1];
const patiently = (options: WaitOptions) => ({
  timeout: PATIENCE_MS,
  ...(typeof options === 'number' ? { timeout: options } : options),
});
vi.waitFor = (callback, options) => waitFor(callback, patiently(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patiently(options));
