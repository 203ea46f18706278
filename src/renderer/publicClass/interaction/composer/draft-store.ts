import type { DraftPart } from '@foundation/chat';
import { LocalStore } from '@foundation/settings';
import { ownLive } from '../../services/api';

/**
 * The words outlive a window that is opened again, and so do those that were sent and have not arrived; pictures
 * would have to be read anew.
 */
export function storeDraft(parts: readonly DraftPart[], unsent: readonly string[]): void {
  const draft = parts.map((part) => (part.kind === 'text' ? part.text : '')).join('');
  const text = [...unsent, draft].filter(Boolean).join('\n');
  LocalStore.setData({ liveDraft: text ? { live: ownLive().alive_id, text } : null });
}

export function storedDraft(): DraftPart[] {
  const draft = LocalStore.getSingleData('liveDraft') as { live: string; text: string } | null | undefined;
  const { live, text } = draft ?? {};
  return text && live === ownLive().alive_id ? [{ kind: 'text', text: String(text) }] : [];
}
