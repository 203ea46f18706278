import { bigClassIpc } from '@classroom/bridge';
import type { DiscussMessage, HistoryMessage } from '@classroom/store';

/** Under which the server keeps a message. */
export const storedMessageId = ({ id, userId, realId }: Pick<DiscussMessage, 'id' | 'userId' | 'realId'>) =>
  realId ? [bigClassIpc.getLessonData().id, userId, realId].join('-') : id;

/** A message of the history. Its `realId` is the last part of the stored id. */
export const readStored = (message: HistoryMessage): HistoryMessage => ({
  ...message,
  realId: message.id.split('-')[2] ?? message.id,
  isRevoked: false,
});
