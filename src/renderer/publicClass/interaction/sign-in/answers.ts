import type { Envelope } from '@common/records';

/** The data of a sign-in's answer; any code but 0 is a failure. */
export async function dataOf<Data>(asking: Promise<Envelope<Data>>): Promise<Data> {
  const { code, msg, data } = await asking;
  if (Number(code) !== 0) throw Object.assign(new Error(msg), { code: Number(code), msg });
  return data;
}
