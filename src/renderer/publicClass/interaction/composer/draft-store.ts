import type { DraftPart } from '@foundation/chat';
import { keepDraft, keptDraft } from '@foundation/settings';
import { ownLive } from '../../services/api';

/**
 * The words outlive a window that is opened again, and so do those that were sent and have not arrived; pictures
 * would have to be read anew.
 */
export function storeDraft(parts: readonly DraftPart[], unsent: readonly string[]): void {
  const draft = parts.map((part) => (part.kind === 'text' ? part.text : '')).join('');
  const text = [...unsent, draft].filter(Boolean).join('\n');
  keepDraft('liveDraft', text ? { live: ownLive().alive_id, text } : undefined);
}

export function storedDraft(): DraftPart[] {
  const { live, text } = keptDraft<{ live: string; text: string }>('liveDraft') ?? {};
  return text && live === ownLive().alive_id ? [{ kind: 'text', text: String(text) }] : [];
}
