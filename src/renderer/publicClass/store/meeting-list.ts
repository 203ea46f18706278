import { defineStore } from 'pinia';
import { steadyNow } from '@common/steady-time';
import { ConnectStates, ConnectTypes } from '@common/live-messages';
import type { Applicant, CoHost } from '../records';
import { useMulTeachersModule } from './mul-teachers';
import { useRoomModule } from './room';

const SHOWN_APPLICANTS = 3;

interface MeetingListState {
  /** Linked students, with the seconds since. */
  onStageList: CoHost[];
  stageTimers: Record<string, number>;
  /** Students who are invited or connecting, with the seconds left. */
  countdownList: CoHost[];
  countdownTimers: Record<string, number>;
  applyList: Applicant[];
  notApplyCount: number;
  applyCount: number;
  showMeetingList: boolean;
  showNewPoint: boolean;
  /** Students whose sound and picture have gone. */
  leaveUsers: string[];
}

const timeOf = (text: string | undefined) => (text ? Date.parse(text.replace(' ', 'T')) : Number.NaN);
/** The lists carry the server's times. */
const serverNow = () => steadyNow() - useRoomModule().clockLead;
const secondsSince = (time: number) => Math.trunc((serverNow() - time) / 1000) || 0;
const pickKeys = (record: Record<string, number>, ids: string[]) =>
  Object.fromEntries(Object.entries(record).filter(([id]) => ids.includes(id)));

/** When the link of somebody began, by the server's clock. */
const starts = new Map<string, number>();
/** When the waiting of somebody ends. */
const ends = new Map<string, number>();
let ticker: ReturnType<typeof setInterval> | undefined;

const linkTimes = () => Object.fromEntries([...starts].map(([id, start]) => [id, secondsSince(start)]));

/** Nobody waits for an answer as long as this. */
const LONGEST_WAIT_MS = 10 * 60_000;

const latestOf = (list: readonly CoHost[]): number =>
  Math.max(
    0,
    ...list.flatMap(({ connected_at, agreed_at, accepted_at, invited_at }) =>
      [connected_at, agreed_at, accepted_at, invited_at].map((text) => timeOf(text) || 0),
    ),
  );

/**
 * Nothing that the server has dated lies ahead of its clock, and those who have just begun to wait are hardly behind
 * it. The clock may have been changed since the entry, and the dates name no time zone.
 */
function followServerClock(list: readonly CoHost[], begun: readonly CoHost[]): void {
  const [latest, beginning] = [latestOf(list), latestOf(begun)];
  const isElsewhere = beginning > 0 && serverNow() - latest > LONGEST_WAIT_MS;
  if (latest > serverNow() || isElsewhere) useRoomModule().clockLead = steadyNow() - latest;
}

function endOf(entry: CoHost, isRestart: boolean, windowMs: number): number {
  if (entry.connect_type === 1) return timeOf(entry.agreed_at) + windowMs;
  return timeOf((isRestart && entry.accepted_at) || entry.invited_at) + windowMs;
}

/** Students on the way to the stage, and on it. */
export const useMeetingListModule = defineStore('meetingList', {
  state: (): MeetingListState => ({
    onStageList: [],
    stageTimers: {},
    countdownList: [],
    countdownTimers: {},
    applyList: [],
    notApplyCount: 0,
    applyCount: 0,
    showMeetingList: false,
    showNewPoint: false,
    leaveUsers: [],
  }),
  getters: {
    totalCount: (state) => state.notApplyCount + state.applyCount,
    /** Text of the line above the stage: applicants before those who wait before those who are linked. */
    getConnLineList: ({ applyList, countdownList, onStageList }) => {
      if (applyList.length > 0) {
        return { state: 0, list: applyList.slice(-SHOWN_APPLICANTS), count: applyList.length };
      }
      return countdownList.length > 0
        ? { state: 1, list: countdownList, count: countdownList.length }
        : { state: 2, list: onStageList, count: onStageList.length };
    },
  },
  actions: {
    /** `windowMs`: time in which an invited student can answer, if a message has just said so. */
    updateOnStageList(list: CoHost[], windowMs?: number) {
      const linked = list.filter(({ connect_state }) => connect_state === ConnectStates.linked);
      const waiting = list.filter((entry) => !linked.includes(entry));
      followServerClock(list, windowMs ? waiting : []);
      const waitingIds = waiting.map(({ user_id }) => user_id);

      const known = new Map(starts);
      starts.clear();
      for (const { user_id, connected_at } of linked) {
        starts.set(user_id, timeOf(connected_at) || (known.get(user_id) ?? serverNow()));
      }

      const countdownTimers = pickKeys(this.countdownTimers, waitingIds);
      for (const id of ends.keys()) if (!waitingIds.includes(id)) ends.delete(id);
      for (const entry of windowMs ? waiting : []) {
        const { user_id: id, connect_state, connect_type } = entry;
        const isRestart = connect_state === ConnectStates.agreed && connect_type === ConnectTypes.invited;
        if (countdownTimers[id] !== undefined && !isRestart) continue;
        const end = endOf(entry, isRestart, windowMs!);
        if (Number.isNaN(end)) continue;
        ends.set(id, end);
        countdownTimers[id] = Math.trunc((end - serverNow()) / 1000);
      }

      this.$patch((state) =>
        Object.assign(state, {
          onStageList: linked,
          countdownList: waiting,
          stageTimers: linkTimes(),
          countdownTimers,
        }),
      );
      if (list.length > 0) ticker ??= setInterval(() => this.updateTimer(), 1000);
      else {
        clearInterval(ticker);
        ticker = undefined;
      }
    },
    /** Called once a second. */
    updateTimer() {
      this.stageTimers = linkTimes();
      for (const id of Object.keys(this.countdownTimers)) {
        const left = Math.trunc(((ends.get(id) ?? 0) - serverNow()) / 1000);
        this.countdownTimers[id] = Math.max(0, left);
        if (left <= 0) ends.delete(id);
      }
    },
    updateApplyList(list: Applicant[]) {
      this.applyList = list.map((applicant) => ({
        ...applicant,
        aboutTime: Math.floor(secondsSince(timeOf(applicant.applied_at)) / 60),
      }));
    },
    toggleShowMeetingList() {
      this.showMeetingList = !this.showMeetingList;
      this.showNewPoint = false;
      useMulTeachersModule().moreIncome = false;
    },
    updateLeaveUsers({ user, leave }: { user: string; leave: boolean }) {
      this.leaveUsers = this.leaveUsers.filter((id) => id !== user);
      if (leave) this.leaveUsers.push(user);
    },
  },
});
