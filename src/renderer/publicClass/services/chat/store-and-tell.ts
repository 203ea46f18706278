import { carryOut, InStep } from '@foundation/http';

/**
 * The server decides first, and then everybody is told. What it has taken is never taken back, as a colleague may
 * have ordered something newer meanwhile: telling it is repeated until it is out, or until the server holds something
 * else. `isStored` asks the server. Rejects when it has refused.
 */
export async function storeAndTell(
  send: () => Promise<unknown>,
  isStored: () => Promise<boolean>,
  tell: () => Promise<void>,
): Promise<void> {
  await carryOut(send, async () => (await isStored()) || undefined);
  void new InStep(async () => {
    if (await isStored()) await tell();
  }).update();
}
