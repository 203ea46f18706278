import type { SettingsRecord } from '@common/settings';
import { LocalStore } from './local-store';

const WRITE_MS = 500;

type DraftKey = 'discussionDraft' | 'liveDraft';

const waiting = new Map<DraftKey, unknown>();
let timer: ReturnType<typeof setTimeout> | undefined;

function write(): void {
  clearTimeout(timer);
  timer = undefined;
  if (waiting.size === 0) return;
  LocalStore.setData(Object.fromEntries(waiting) as Partial<SettingsRecord>);
  waiting.clear();
}
globalThis.addEventListener?.('pagehide', write);

/**
 * Drafts stand among the settings, which are on disk at once. What a page puts into `localStorage` gets there
 * seconds later: too late when the browser or the computer fails.
 */
export function keepDraft(key: DraftKey, draft: object | undefined): void {
  waiting.set(key, draft ?? null);
  timer ??= setTimeout(write, WRITE_MS);
}

export function keptDraft<Draft extends object>(key: DraftKey): Partial<Draft> | undefined {
  write();
  const draft = LocalStore.getSingleData(key);
  return typeof draft === 'object' && draft !== null ? draft : undefined;
}
