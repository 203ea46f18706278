import type { IncomingMessage } from 'node:http';
import { Refusal, type CloudServices } from '../contract';
import { teaches } from '../world/teaches';

/** More than a message of the longest kind, as a form. */
const LONGEST_COMMAND_BYTES = 512 * 1024;

const REFUSED_AFTER_MS = 1000;

const tooMany = () =>
  new Refusal(429, { zh: '操作过于频繁，请稍后再试', en: 'Too many requests; wait a moment' });
const tooLong = () => new Refusal(413, { zh: '内容过长', en: 'This is too long' });

/** Each command can change what the server writes down: one student's program must not hold up a class. */
export async function checkCommand(
  { world, rates }: Pick<CloudServices, 'world' | 'rates'>,
  { headers }: IncomingMessage,
  unionid: string,
): Promise<void> {
  if (!unionid || teaches(world, unionid)) return;
  const isLong = headers['transfer-encoding'] || Number(headers['content-length']) > LONGEST_COMMAND_BYTES;
  if (!isLong && rates.take('command', unionid)) return;
  // A program that asks again at once would cost as much as before.
  await new Promise((resolve) => setTimeout(resolve, REFUSED_AFTER_MS));
  throw isLong ? tooLong() : tooMany();
}
