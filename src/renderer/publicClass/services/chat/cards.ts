import { leaveTrace } from '@foundation/http';
import type { LiveImService } from './im-service';
import { messageId } from './records';

/**
 * Gives messages their ids. A message that is sent again after a failure keeps its id: it may have arrived already,
 * and nobody reads it twice. `key` tells what is sent.
 */
export function keepingIds() {
  const unsent = new Map<string, string>();
  return async (key: string, send: (comment_id: string) => Promise<void>): Promise<void> => {
    const id = unsent.get(key) ?? messageId();
    unsent.set(key, id);
    await send(id);
    unsent.delete(key);
  };
}

/**
 * Sends goods, a coupon, a card or another live to the viewers; "cardSent" tells what became of it. The message's
 * text has no meaning: it only makes each of them different.
 */
export async function sendCard(
  im: Pick<LiveImService, 'sendNormalIm' | 'emit'>,
  content_type: number,
  more_info: object,
  sendWithId = keepingIds(),
): Promise<void> {
  const content = String(Date.now() + Math.round(2 ** 32 * Math.random()));
  try {
    await sendWithId(JSON.stringify([content_type, more_info]), (comment_id) =>
      im.sendNormalIm({ comment_id, content, content_type, more_info }),
    );
    im.emit('cardSent', true);
  } catch (error) {
    leaveTrace(error);
    im.emit('cardSent', false);
  }
}
