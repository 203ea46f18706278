/**
 * Turns "bring the real state to the wanted one" into something that can be called at any moment: runs
 * never overlap, a call during a run leads to one more, and the calls of one turn to a single one.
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
