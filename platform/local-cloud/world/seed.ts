/*
 * Gives back the stored world as it is, or one without sessions.
 */
import { MODEL_VERSION, type WorldData } from './model';

export function seed(_now: number, stored?: WorldData): WorldData {
  return stored ?? { version: MODEL_VERSION, sessions: {} };
}
