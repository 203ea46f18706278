/** For work that nobody waits for. */
export function inBackground(work: Promise<unknown>): void {
  work.catch((error) => console.error(error));
}
