/**
 * Serialises an async function that applies the wanted state: runs never overlap, calls during a run lead to
 * one more run, and calls of the same turn to a single one.
 */
export function settling(step: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  let again = false;

  async function run(): Promise<void> {
    do {
      await Promise.resolve();
      again = false;
      await step();
    } while (again);
  }

  return () => {
    again = true;
    running ??= run().finally(() => (running = undefined));
    return running;
  };
}
