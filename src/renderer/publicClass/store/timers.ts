import { defineStore } from 'pinia';
import { steadyNow } from '@common/steady-time';
import { ANSWER_SHOWN_S } from '../constants/times';

const NO_LIMIT = -1;

/** Open questions to a teacher of a round table, or by him. */
type TeacherQuestion = 'inviting' | 'appling' | 'beInviting' | 'joining';
/** How such a question has ended. */
export type TeacherResult =
  | 'refuse'
  | 'otherRefuse'
  | 'teacherQuitLive'
  | 'applyCanceled'
  | 'unresponse'
  | 'cancelInvite'
  | 'endedByHost'
  | 'quitLive'
  | 'beenRefused'
  | 'refuseInvite'
  | 'inviteTimeout'
  | 'ignoreByHost';
export type TeacherStatus = TeacherQuestion | TeacherResult;

interface UserTimer {
  /** Seconds left, by name; -1 without a limit. */
  left: Partial<Record<TeacherStatus, number>>;
  /** Seconds since the link began. */
  linkLasting?: number;
}

interface NewTimer {
  uid: string;
  name: TeacherStatus;
  /** Seconds; -1 never runs out. */
  countdown?: number;
  callback?: () => void;
}

type Handle = ReturnType<typeof setInterval>;
const running = new Map<string, Map<string, Handle>>();

function stop(uid: string, name: string): void {
  clearInterval(running.get(uid)?.get(name));
  running.get(uid)?.delete(name);
}

function run(uid: string, name: string, tick: () => void): void {
  stop(uid, name);
  const own = running.get(uid) ?? new Map<string, Handle>();
  running.set(uid, own.set(name, setInterval(tick, 1000)));
}

const LINK = 'link';

/** Short clocks beside the teachers of the list: applications, invitations, answers, links. */
export const useTimersModule = defineStore('timersModule', {
  state: () => ({ timers: {} as Record<string, UserTimer> }),
  actions: {
    timerOf(uid: string): UserTimer {
      this.timers[uid] ??= { left: {} };
      // Read once more: views follow only what the store itself gives.
      return this.timers[uid]!;
    },
    addTimer({ uid, name, countdown, callback }: NewTimer) {
      if (!uid || !name) throw new Error('uid and name should not be empty.');
      const { left } = this.timerOf(uid);
      stop(uid, name);
      const end = steadyNow() + (countdown || ANSWER_SHOWN_S) * 1000;
      left[name] = countdown || ANSWER_SHOWN_S;
      if (countdown === NO_LIMIT) return;
      // Counted from the clock: a page in the background ticks late.
      run(uid, name, () => {
        left[name] = Math.max(0, Math.ceil((end - steadyNow()) / 1000));
        if (left[name] > 0) return;
        stop(uid, name);
        callback?.();
      });
    },
    startLinkTimer(uid: string) {
      const timer = this.timerOf(uid);
      const start = steadyNow();
      timer.linkLasting = 0;
      run(uid, LINK, () => (timer.linkLasting = Math.floor((steadyNow() - start) / 1000)));
    },
    stopLinkTimer(uid: string) {
      stop(uid, LINK);
      delete this.timers[uid]?.linkLasting;
    },
    /** All but the clock of a link, which ends with the link. */
    removeTimer(uid: string) {
      for (const name of [...(running.get(uid)?.keys() ?? [])]) if (name !== LINK) stop(uid, name);
      if (this.timers[uid]) this.timers[uid].left = {};
    },
    replaceTimer(timer: NewTimer) {
      if (!timer.uid) return;
      this.removeTimer(timer.uid);
      this.addTimer(timer);
    },
  },
});
