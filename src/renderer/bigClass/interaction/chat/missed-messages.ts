import { fromHistory, type DiscussMessage, type HistoryMessage } from '@classroom/chat';
import { KEPT_LINES } from '@classroom/store';
import type { MessageLogService } from '../../services/message-log-service';
import { readStored } from './stored-message-id';

const PAGE_SIZE = 50;

export interface NewestHistory {
  /** Newer than all known ones, oldest first. */
  missed: DiscussMessage[];
  /** `realId`s of all that was read, known ones too, newest first. */
  stored: ReadonlySet<string>;
  /** Nothing older is stored. */
  isWhole: boolean;
}

/** The stored messages, back to one that is known. */
export async function loadMissedMessages(
  chatLog: Pick<MessageLogService, 'getHistoryMessage'>,
  known: ReadonlySet<string>,
): Promise<NewestHistory> {
  const missed: HistoryMessage[] = [];
  const stored = new Set<string>();
  let isWhole = false;
  let hasMore = true;
  while (hasMore && missed.length < KEPT_LINES) {
    const oldest = missed.at(-1);
    const query = { id: oldest?.interact_id, msgId: oldest?.id, pageSize: PAGE_SIZE };
    const { list, total } = await chatLog.getHistoryMessage(query);
    const page = list.map(readStored);
    page.forEach(({ realId }) => stored.add(realId));
    isWhole = stored.size >= total;
    const end = page.findIndex(({ realId }) => known.has(realId));
    missed.push(...(end < 0 ? page : page.slice(0, end)));
    hasMore = end < 0 && page.length > 0;
  }
  // Only the first message of a list may tell where the older pages begin.
  const messages = missed.reverse().map((message) => fromHistory({ ...message, interact_id: undefined }));
  return { missed: messages, stored, isWhole };
}

/** Of messages in their order those that the history should hold and doesn't: they were taken back. */
export function takenBack<Message extends { realId: string }>(
  messages: readonly Message[],
  { stored, isWhole }: NewestHistory,
): Message[] {
  const first = isWhole ? 0 : messages.findIndex(({ realId }) => stored.has(realId));
  return first < 0 ? [] : messages.slice(first).filter(({ realId }) => !stored.has(realId));
}
