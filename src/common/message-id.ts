import { steadyNow } from './steady-time';

/** The part of an IM message's id that is the same at every client. */
export function realIdOf(id: string): string {
  const parts = id.split('-');
  return (parts.length === 3 ? parts[2] : parts.at(-2)) ?? id;
}

let latest = 0;

/** The present time for a new id. It never goes back, though the clock may: receivers order messages by it. */
export function messageTime(): number {
  latest = Math.max(latest, steadyNow());
  return latest;
}

const LEAST_MS = 1e11;

/** By its sender's clock, in whole seconds: some ids tell no more. NaN when the id doesn't tell. */
export function madeAtOf(id: string): number {
  const time = Number(id.split('-')[1] ?? NaN);
  return Math.floor(time > LEAST_MS ? time / 1000 : time);
}
