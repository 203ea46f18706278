import { createHash, randomBytes } from 'node:crypto';
import type { Lesson, WorldData } from './model';
import { takeUp } from './next-run';
import { giveNextTimes, type Occasion } from './next-times';
import { seed } from './seed/seed';
import { openStateFile } from './state-file';

/** All data of the local platform. */
export interface World {
  /** Milliseconds since 1970. */
  now(): number;
  /** Shifts the clock until the next reset; timers that are due then run at once, in their order. */
  moveClock(milliseconds: number): void;
  readonly data: WorldData;
  /** Saves the data if it has changed; false: it could not. Called after each request, test hook and `later` action. */
  changed(): Promise<boolean>;
  onChanged(listener: () => void): void;
  /** Timer; a reset or the server's end cancels it. Returns a function that does so too. */
  later(milliseconds: number, action: () => void): () => void;
  /** To what is over or was missed; gives the lessons that have got one. */
  giveNextTimes(occasion: Pick<Occasion, 'end' | 'isRecorded'>): Lesson[];
  /** Unique number for a new record. */
  nextId(): number;
  /** `unionid` of the person whom a token logs in, "" for an unknown or ended one. */
  sessionOwner(token: string): string;
  /** Logs a person in; returns the token (the given one, when a QR code was confirmed). */
  startSession(unionid: string, token?: string): string;
  endSession(token: string): void;
  /** Restores the seed data and the real clock. Sessions of seeded people stay valid. */
  reset(): void;
  onReset(listener: () => void): void;
  close(): Promise<void>;
}

interface WorldOptions {
  dataFolder: string;
  origin: string;
  now: () => number;
  /** More than the fixed records, for somebody who looks around. */
  demoData: boolean;
  log: (text: string) => void;
}

export const newToken = () => randomBytes(24).toString('base64url');
const digest = (token: string) => createHash('sha256').update(token).digest('hex');

/** Of one person: the oldest ends with the next login. */
const MOST_SESSIONS = 100;

interface Plan {
  due: number;
  action: () => void;
  timer?: NodeJS.Timeout;
}

export async function openWorld(options: WorldOptions): Promise<World> {
  const { dataFolder, origin, demoData, log } = options;
  let ahead = 0;
  const now = () => options.now() + ahead;
  const file = await openStateFile(dataFolder, origin, log);
  const fresh = () => seed({ now: now(), origin, demoData });
  let data = file.stored ? takeUp(file.stored, fresh(), now(), log) : fresh();

  const plans = new Set<Plan>();
  const resetListeners: (() => void)[] = [];
  const changeListeners: (() => void)[] = [];
  const changed = () => {
    changeListeners.forEach((listener) => listener());
    return file.save(() => data);
  };
  const dropPlans = () => {
    plans.forEach(({ timer }) => clearTimeout(timer));
    plans.clear();
  };
  function start(plan: Plan): void {
    clearTimeout(plan.timer);
    const run = () => {
      plans.delete(plan);
      plan.action();
      void changed();
    };
    plan.timer = setTimeout(run, Math.max(0, plan.due - now()));
  }
  void changed();

  return {
    now,
    get data() {
      return data;
    },
    changed,
    onChanged: (listener) => void changeListeners.push(listener),
    moveClock(milliseconds) {
      ahead += milliseconds;
      // Timers of equal length run in the order in which they were started.
      [...plans].sort((one, other) => one.due - other.due).forEach(start);
    },
    later(milliseconds, action) {
      const plan: Plan = { due: now() + milliseconds, action };
      plans.add(plan);
      start(plan);
      return () => {
        clearTimeout(plan.timer);
        plans.delete(plan);
      };
    },
    giveNextTimes: (occasion) => giveNextTimes(data, fresh(), { ...occasion, now: now(), isStart: false }),
    nextId: () => ++data.lastId,
    sessionOwner: (token) => (token && data.sessions[digest(token)]) || '',
    startSession(unionid, token = newToken()) {
      data.sessions[digest(token)] = unionid;
      const own = Object.keys(data.sessions).filter((key) => data.sessions[key] === unionid);
      for (const key of own.slice(0, -MOST_SESSIONS)) delete data.sessions[key];
      return token;
    },
    endSession(token) {
      delete data.sessions[digest(token)];
    },
    reset() {
      dropPlans();
      ahead = 0;
      const { sessions, lastId } = data;
      data = { ...fresh(), lastId };
      const stays = ([, unionid]: [string, string]) => unionid in data.people;
      data.sessions = Object.fromEntries(Object.entries(sessions).filter(stays));
      resetListeners.forEach((listener) => listener());
      void changed();
    },
    onReset: (listener) => void resetListeners.push(listener),
    async close() {
      dropPlans();
      await changed();
    },
  };
}
