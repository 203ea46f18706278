/** Runs a promise without awaiting it; a rejection is logged. */
export function inBackground(work: Promise<unknown>): void {
  work.catch((error) => console.error(error));
}
