import type { DraftPart } from '@foundation/ui/draft/draft-field';
import { ownLive } from '../../services/api';

const KEY = 'liveDraft';

/** The words outlive a window that is opened again; pictures would have to be read anew. */
export function storeDraft(parts: readonly DraftPart[]): void {
  const text = parts.map((part) => (part.kind === 'text' ? part.text : '')).join('');
  if (text) localStorage.setItem(KEY, JSON.stringify({ live: ownLive().alive_id, text }));
  else localStorage.removeItem(KEY);
}

export function storedDraft(): DraftPart[] {
  const draft = JSON.parse(localStorage.getItem(KEY) ?? 'null') as { live: string; text: string } | null;
  return draft?.live === ownLive().alive_id ? [{ kind: 'text', text: draft.text }] : [];
}
