/*
 * Collects the announcement cards among the given rows, asks for all of them in one request and
 * writes each answer to the chat store by message id.
 */
import { ChatKind } from '@common/live-messages';
import { publicClassIpc } from '../../bridge';
import { discussionCommands, me, ownLive } from '../../services/api';
import { textIn, type ChatRow } from './chat-row';
import { useChatStore } from './chat-store';

interface Reservations {
  list?: { comment_id: string; is_subscribe: number | string | boolean }[];
}

/** Asks of which announced lives among the shown `rows` this teacher is reminded; a failure leaves them as they are. */
export async function loadReservations(rows: readonly ChatRow[]): Promise<void> {
  const cards = rows.filter(({ kind }) => kind === ChatKind.livePreview);
  if (cards.length === 0) return;
  // Both lists come from `cards` in the same order, so equal places belong to the same card.
  const asked = {
    comment_ids: cards.map(({ id }) => id),
    alive_ids: cards.map(({ more }) => textIn(more, 'preview_id')),
    app_id: ownLive().app_id,
    ...me(),
  };
  try {
    const { list } = await discussionCommands.getPreviewMsgData<Reservations>(asked);
    const { setReserved } = useChatStore();
    // `Number` makes the text "0" false; an answer without a list changes nothing.
    for (const { comment_id, is_subscribe } of list ?? [])
      setReserved(comment_id, Boolean(Number(is_subscribe)));
  } catch (error) {
    publicClassIpc.logFailure(error);
  }
}
