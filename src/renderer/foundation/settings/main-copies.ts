import type { RequestsToMain } from '@common/channels';

type Kept = 'storeGet' | 'getLocalConfig';

const copies = new Map<Kept, object>();

/**
 * What main keeps for all windows. A page stands still for each question, so it asks once and keeps the
 * answer until main says that somebody else has changed something.
 */
export function mainCopy<Channel extends Kept>(channel: Channel): RequestsToMain[Channel]['answer'] {
  const kept = copies.get(channel);
  if (kept) return kept;
  if (copies.size === 0) window.shell.once('storeChanged', () => copies.clear());
  const answer: object = window.shell.sendSync(channel) ?? {};
  copies.set(channel, answer);
  return answer;
}
