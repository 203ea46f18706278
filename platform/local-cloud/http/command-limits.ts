import { wait } from '@common/wait';
import { Refusal, type CloudServices } from '../contract';
import { teaches } from '../world/teaches';
import { LARGEST_BODY_BYTES, LONGEST_FORM_BYTES } from './body';

const REFUSED_AFTER_MS = 1000;

const tooMany = () =>
  new Refusal(429, { zh: '操作过于频繁，请稍后再试', en: 'Too many requests; wait a moment' });

/** Decided before anything is read: clients say already in the address who asks. */
export function longestCommand({ world }: Pick<CloudServices, 'world'>, { searchParams }: URL): number {
  const unionid = world.sessionOwner(searchParams.get('token') ?? '');
  return unionid && teaches(world, unionid) ? LARGEST_BODY_BYTES : LONGEST_FORM_BYTES;
}

/** Each command can change what the server writes down: one student's program must not hold up a class. */
export async function checkCommand(
  { world, rates }: Pick<CloudServices, 'world' | 'rates'>,
  unionid: string,
): Promise<void> {
  if (!unionid || teaches(world, unionid)) return;
  if (rates.take('command', unionid)) return;
  // A program that asks again at once would cost as much as before.
  await wait(REFUSED_AFTER_MS);
  throw tooMany();
}
