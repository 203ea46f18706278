import { createHash, randomBytes } from 'node:crypto';
import type { WorldData } from './model';
import { takeUp } from './next-run';
import { seed } from './seed';
import { openStateFile } from './state-file';

/** All data of the local platform. */
export interface World {
  /** Milliseconds since 1970; tests may move it. */
  now(): number;
  readonly data: WorldData;
  /**
   * Something may have changed: resolves when it is stored. Requests, test hooks and `later` say so by
   * themselves.
   */
  changed(): Promise<void>;
  /** Runs later, unless the server closes or the data is seeded again before. Returns how to call it off. */
  later(milliseconds: number, action: () => void): () => void;
  /** A number that no record has had. */
  nextId(): number;
  /** `unionid` of the person whom a token logs in, "" for an unknown or ended one. */
  sessionOwner(token: string): string;
  /** Logs a person in; gives the token, which may be one that waited for this. */
  startSession(unionid: string, token?: string): string;
  endSession(token: string): void;
  /** Seed data again, times from now; who is logged in stays so, except people who had signed up. */
  reset(): void;
  onReset(listener: () => void): void;
  close(): Promise<void>;
}

export interface WorldOptions {
  dataFolder: string;
  origin: string;
  now: () => number;
  /** More than the fixed records, for somebody who looks around. */
  demoData: boolean;
  log: (text: string) => void;
}

export const newToken = () => randomBytes(24).toString('base64url');
const digest = (token: string) => createHash('sha256').update(token).digest('hex');

export async function openWorld({ dataFolder, origin, now, demoData, log }: WorldOptions): Promise<World> {
  const file = await openStateFile(dataFolder, origin, log);
  const fresh = () => seed({ now: now(), origin, demoData });
  let data = file.stored ? takeUp(file.stored, fresh(), now()) : fresh();

  const timers = new Set<NodeJS.Timeout>();
  const resetListeners: (() => void)[] = [];
  const changed = () => file.save(() => data);
  const dropTimers = () => {
    timers.forEach(clearTimeout);
    timers.clear();
  };
  void changed();

  return {
    now,
    get data() {
      return data;
    },
    changed,
    later(milliseconds, action) {
      const timer = setTimeout(() => {
        timers.delete(timer);
        action();
        void changed();
      }, milliseconds);
      timers.add(timer);
      return () => {
        clearTimeout(timer);
        timers.delete(timer);
      };
    },
    nextId: () => ++data.lastId,
    sessionOwner: (token) => (token && data.sessions[digest(token)]) || '',
    startSession(unionid, token = newToken()) {
      data.sessions[digest(token)] = unionid;
      return token;
    },
    endSession(token) {
      delete data.sessions[digest(token)];
    },
    reset() {
      dropTimers();
      const { sessions, lastId } = data;
      data = { ...fresh(), lastId };
      const stays = ([, unionid]: [string, string]) => unionid in data.people;
      data.sessions = Object.fromEntries(Object.entries(sessions).filter(stays));
      resetListeners.forEach((listener) => listener());
      void changed();
    },
    onReset: (listener) => void resetListeners.push(listener),
    async close() {
      dropTimers();
      await changed();
    },
  };
}
