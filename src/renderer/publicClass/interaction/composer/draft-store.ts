import { parsedJson } from '@common/parsed-json';
import type { DraftPart } from '@foundation/chat';
import { ownLive } from '../../services/api';

const KEY = 'liveDraft';

/**
 * The words outlive a window that is opened again, and so do those that were sent and have not arrived; pictures
 * would have to be read anew.
 */
export function storeDraft(parts: readonly DraftPart[], unsent: readonly string[]): void {
  const draft = parts.map((part) => (part.kind === 'text' ? part.text : '')).join('');
  const text = [...unsent, draft].filter(Boolean).join('\n');
  localStorage.removeItem(KEY);
  if (!text) return;
  try {
    localStorage.setItem(KEY, JSON.stringify({ live: ownLive().alive_id, text }));
  } catch {
    // The storage is full: better no draft than an outdated one.
  }
}

export function storedDraft(): DraftPart[] {
  const { live, text } = parsedJson<{ live: string; text: string }>(localStorage.getItem(KEY)) ?? {};
  return text && live === ownLive().alive_id ? [{ kind: 'text', text: String(text) }] : [];
}
