import { bigClassIpc } from '@classroom/bridge';
import type { DiscussMessage } from '@classroom/store';

/** Under which the server keeps a message. */
export const storedMessageId = ({ id, userId, realId }: Pick<DiscussMessage, 'id' | 'userId' | 'realId'>) =>
  realId ? [bigClassIpc.getLessonData().id, userId, realId].join('-') : id;

/** The part of a stored id that is the same at every client. */
export const realIdOfStored = (id: string): string => id.split('-')[2] ?? id;
