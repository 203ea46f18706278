import { fromHistory, type DiscussMessage, type HistoryMessage } from '@classroom/chat';
import { KEPT_LINES } from '@classroom/store';
import type { MessageLogService } from '../../services/message-log-service';
import { readStored } from './stored-message-id';

const PAGE_SIZE = 50;

/** The stored messages that are newer than all known ones, oldest first. */
export async function loadMissedMessages(
  chatLog: Pick<MessageLogService, 'getHistoryMessage'>,
  known: ReadonlySet<string>,
): Promise<DiscussMessage[]> {
  const missed: HistoryMessage[] = [];
  let hasMore = true;
  while (hasMore && missed.length < KEPT_LINES) {
    const oldest = missed.at(-1);
    const query = { id: oldest?.interact_id, msgId: oldest?.id, pageSize: PAGE_SIZE };
    const page = (await chatLog.getHistoryMessage(query)).list.map(readStored);
    const end = page.findIndex(({ realId }) => known.has(realId));
    missed.push(...(end < 0 ? page : page.slice(0, end)));
    hasMore = end < 0 && page.length > 0;
  }
  // Only the first message of a list may tell where the older pages begin.
  return missed.reverse().map((message) => fromHistory({ ...message, interact_id: undefined }));
}
