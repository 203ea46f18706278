import type { DraftPart } from '@foundation/chat';
import { ownLive } from '../../services/api';

const KEY = 'liveDraft';

/** The words outlive a window that is opened again; pictures would have to be read anew. */
export function storeDraft(parts: readonly DraftPart[]): void {
  const text = parts.map((part) => (part.kind === 'text' ? part.text : '')).join('');
  if (text) localStorage.setItem(KEY, JSON.stringify({ live: ownLive().alive_id, text }));
  else localStorage.removeItem(KEY);
}

export function storedDraft(): DraftPart[] {
  try {
    const { live, text } = JSON.parse(localStorage.getItem(KEY) ?? '{}') as { live?: string; text?: string };
    if (text && live === ownLive().alive_id) return [{ kind: 'text', text: String(text) }];
  } catch {
    // As if nothing were stored.
  }
  return [];
}
