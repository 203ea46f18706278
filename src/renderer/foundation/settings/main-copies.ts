import type { RequestsToMain } from '@common/channels';

type Kept = 'storeGet' | 'getLocalConfig';

const copies = new Map<Kept, object>();

/**
 * Cache of data that the main process holds for all windows. Reading it is a blocking request, so the
 * response is kept until main announces a change by another window.
 */
export function mainCopy<Channel extends Kept>(channel: Channel): RequestsToMain[Channel]['answer'] {
  const kept = copies.get(channel);
  if (kept) return kept;
  if (copies.size === 0) window.shell.once('storeChanged', () => copies.clear());
  const answer: object = window.shell.sendSync(channel) ?? {};
  copies.set(channel, answer);
  return answer;
}
