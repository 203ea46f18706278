import { createHash } from 'node:crypto';
import type { WorldData } from './model';
import { openStateFile, type StateFile } from './state-file';
import { seed } from './seed';

/** All data of the local platform. */
export interface World {
  /** Milliseconds since 1970; tests may move it. */
  now(): number;
  readonly data: WorldData;
  /** Something may have changed: it is stored soon. Requests say so by themselves. */
  changed(): void;
  /** Runs later, unless the server closes or the data is seeded again before. */
  later(milliseconds: number, action: () => void): () => void;
  /** `unionid` of the person whom a token logs in, "" for an unknown or ended one. */
  sessionOwner(token: string): string;
  /** Seed data again, times from now. */
  reset(): void;
  onReset(listener: () => void): void;
  close(): Promise<void>;
}

export const tokenKey = (token: string) => createHash('sha256').update(token).digest('hex');

export async function openWorld(
  dataFolder: string,
  now: () => number,
  log: (text: string) => void,
): Promise<World> {
  const file: StateFile = await openStateFile(dataFolder, log);
  let data = seed(now(), file.stored);
  const timers = new Set<NodeJS.Timeout>();
  const resetListeners: (() => void)[] = [];
  const dropTimers = () => {
    timers.forEach(clearTimeout);
    timers.clear();
  };
  file.save(() => data);

  return {
    now,
    get data() {
      return data;
    },
    changed: () => file.save(() => data),
    later(milliseconds, action) {
      const timer = setTimeout(() => {
        timers.delete(timer);
        action();
        file.save(() => data);
      }, milliseconds);
      timers.add(timer);
      return () => {
        clearTimeout(timer);
        timers.delete(timer);
      };
    },
    sessionOwner(token) {
      return token ? (data.sessions[tokenKey(token)]?.unionid ?? '') : '';
    },
    reset() {
      dropTimers();
      const { sessions } = data;
      data = { ...seed(now()), sessions };
      resetListeners.forEach((listener) => listener());
      file.save(() => data);
    },
    onReset: (listener) => void resetListeners.push(listener),
    async close() {
      dropTimers();
      await file.close();
    },
  };
}
