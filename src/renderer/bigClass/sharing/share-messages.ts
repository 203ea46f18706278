import { ImCustomMsgKinds as Kinds, type ShareOrder } from '@classroom/constants';
import type { SourceKind } from '@classroom/store';
import type { ServicesRoot } from '../services/services-root';

/** Fits into one message with room to spare. */
const MOST_IDS = 200;

export type ShareContent = NonNullable<ShareOrder['content']>;
export type OrderHandlers = Partial<
  Record<ShareOrder['action'], (content: ShareContent, config: ShareOrder['config']) => void>
>;

export const sourceKindOf = (text?: string): SourceKind => (text === 'window' ? 'window' : 'screen');

type Messages = Pick<ServicesRoot, 'quorvoMsg'>;

/** To the room, or to one member. */
export function sendOrder({ quorvoMsg }: Messages, data: ShareOrder, userId?: string): void {
  quorvoMsg.sentCustomMsg({ type: Kinds.SCREEN_SHARE_MSG, data, userId });
}

/**
 * Tells the room of the share, and the students who are named in it that they take part. A long list goes out in
 * several messages; the last is the one that isn't full, an empty one if need be.
 */
export function sendLaunch(
  services: Messages,
  controllerId: string,
  processors: readonly string[],
  perspectiveFollow: boolean,
): void {
  for (let start = 0; start <= processors.length; start += MOST_IDS) {
    const processor = processors.slice(start, start + MOST_IDS);
    const config = { allDeal: false, processor, perspectiveFollow };
    sendOrder(services, { action: 'launch', content: { controllerId }, config });
  }
}

export const isLastLaunch = ({ config }: Pick<ShareOrder, 'config'>): boolean =>
  (config?.processor?.length ?? 0) < MOST_IDS;

/** Only the first of a very long list are named: the others see the end without a word about it. */
export function sendQuit(
  services: Messages,
  controllerId: string,
  prePuppetId: string,
  checkedUsers: readonly string[],
): void {
  const content = { controllerId, prePuppetId, checkedUsers: checkedUsers.slice(0, MOST_IDS) };
  sendOrder(services, { action: 'quit', content });
}
