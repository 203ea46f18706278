/*
 * Asks before a viewer's message is recalled, and mutes the author only after that and only if the
 * second button was chosen; a recall that fails therefore mutes nobody and rejects for the caller.
 */
import { named, t } from '@foundation/language';
import { confirm, toast } from '@foundation/ui';
import type { Author } from '../../services/contract';
import type { LiveServices } from '../../services/services-root';
import { useForbidListModule } from '../../store';

/** Deletes a viewer's message after a question, which offers to mute its author as well. */
export async function deleteMessage(
  { moderation }: Pick<LiveServices, 'moderation'>,
  messageId: string,
  author: Author,
): Promise<void> {
  const question = {
    title: t('l_sureDeleteStatement'),
    confirmText: t('l_onlyDeleteStatements'),
    moreText: t('l_deleteForbid'),
  };
  // Declining rejects, which is turned into a value here so that it ends quietly.
  const answer = await confirm(question).catch(() => 'cancelled' as const);
  if (answer === 'cancelled') return;
  await moderation.recall(messageId, author.id);
  if (answer !== 'moreButtonClick') return;
  // An author who is muted already gets no second order, only a hint.
  if (useForbidListModule().getIfForbid(author.id)) toast.warning(`${named(author.name)}${t('c_XxMuted')}`);
  else await moderation.mute(author);
}
