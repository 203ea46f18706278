import { KeptDrafts, type DraftPart } from '@foundation/chat';
import { ownLive } from '../../services/api';

const drafts = new KeptDrafts<{ live: string; text: string }>(
  'liveDraft',
  ({ live }) => live === ownLive().alive_id,
);

/**
 * The words outlive a window that is opened again, and so do those that were sent and have not arrived; pictures
 * would have to be read anew.
 */
export function storeDraft(parts: readonly DraftPart[], unsent: readonly string[]): void {
  const written = parts.map((part) => (part.kind === 'text' ? part.text : '')).join('');
  const text = [...unsent, written].filter(Boolean).join('\n');
  drafts.keep(text ? { live: ownLive().alive_id, text } : undefined);
}

export function storedDraft(): DraftPart[] {
  const text = drafts.own()?.text;
  return text ? [{ kind: 'text', text: String(text) }] : [];
}
