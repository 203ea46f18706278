import type { TeacherMessages } from '@common/live-messages';
import { useTimersModule, type TeacherStatus } from '../../store';
import type { ImService, Received, StageReports } from '../contract';
import { isSent } from './rules';

/** Steps of a round table that one teacher tells another. */
export type StageStep =
  | 'requestJoinLive'
  | 'applyCanceled'
  | 'agreeOthersJoinLive'
  | 'refuseOthersJoinLive'
  | 'inviteJoinLive'
  | 'cancelInvite'
  | 'agreeJoinLive'
  | 'refuseJoinLive'
  | 'inviteQuitLive'
  | 'teacherQuitLive';

export type ReceivedStep = Received<{ countdown?: number }>;

/** Tells a step, and loads who is on stage since. */
export class TeacherTalk {
  constructor(
    private readonly im: ImService,
    private readonly refresh: () => Promise<void>,
    private readonly reports: StageReports,
  ) {}

  /** False when it did not get through. */
  async tell<Step extends StageStep>(
    step: Step,
    target?: string,
    data?: Partial<TeacherMessages[Step]>,
  ): Promise<boolean> {
    const isOut = await isSent(this.im.sendStatusSyncMsg(step, data as never, target), this.reports);
    void this.refresh();
    return isOut;
  }

  hear(step: StageStep, isMeant: (message: ReceivedStep) => boolean, act: (message: ReceivedStep) => void) {
    this.im.on(step, (message: ReceivedStep) => {
      if (isMeant(message)) act(message);
    });
  }
}

/** Replaces the mark beside a teacher; without `countdown` it goes after a moment. */
export function mark(uid: string, name: TeacherStatus, countdown?: number, callback?: () => void): void {
  useTimersModule().replaceTimer({ uid, name, countdown, callback });
}

export const isMarked = (uid: string, name: TeacherStatus) =>
  Boolean(useTimersModule().timers[uid]?.left[name]);
