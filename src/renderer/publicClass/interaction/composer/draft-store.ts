import type { DraftPart } from '@foundation/chat';
import { LocalStore, ownAccount } from '@foundation/settings';
import { ownLive } from '../../services/api';

interface StoredDraft {
  live: string;
  /** Missing in drafts of former versions: whoever comes finds them. */
  account?: string;
  text: string;
}

/**
 * The words outlive a window that is opened again, and so do those that were sent and have not arrived; pictures
 * would have to be read anew.
 */
export function storeDraft(parts: readonly DraftPart[], unsent: readonly string[]): void {
  const written = parts.map((part) => (part.kind === 'text' ? part.text : '')).join('');
  const text = [...unsent, written].filter(Boolean).join('\n');
  const draft: StoredDraft = { live: ownLive().alive_id, account: ownAccount(), text };
  LocalStore.setData({ liveDraft: text ? draft : null });
}

export function storedDraft(): DraftPart[] {
  const draft = LocalStore.getSingleData('liveDraft') as StoredDraft | null | undefined;
  const { live, account = ownAccount(), text } = draft ?? {};
  const isOwn = live === ownLive().alive_id && account === ownAccount();
  return text && isOwn ? [{ kind: 'text', text: String(text) }] : [];
}
