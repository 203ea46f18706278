import type { TeacherMessages } from '@common/live-messages';
import { t } from '@foundation/language';
import { usePublicClassStore, useTimersModule, type TeacherStatus } from '../../store';
import type { ImService, Received } from '../contract';
import { isSent } from './rules';
import { stageText } from './texts';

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
  ) {}

  /** False when it did not get through; the teacher has been told. */
  async tell<Step extends StageStep>(
    step: Step,
    target?: string,
    data?: Partial<TeacherMessages[Step]>,
  ): Promise<boolean> {
    const isOut = await isSent(this.im.sendStatusSyncMsg(step, data as never, target));
    void this.refresh();
    return isOut;
  }

  hear(step: StageStep, isMeant: (message: ReceivedStep) => boolean, act: (message: ReceivedStep) => void) {
    this.im.on(step, (message: ReceivedStep) => {
      if (isMeant(message)) act(message);
    });
  }
}

/** What stands beside a teacher in place of everything before it; without `countdown` for a moment. */
export function mark(uid: string, name: TeacherStatus, countdown?: number, callback?: () => void): void {
  useTimersModule().replaceTimer({ uid, name, countdown, callback });
}

export const isMarked = (uid: string, name: TeacherStatus) =>
  Boolean(useTimersModule().timers[uid]?.left[name]);

/** Begins a sentence: `${teacherNamed('Ann')}${t('l_enterLive')}`. */
export const teacherNamed = (name: string) =>
  stageText('teacher', { role: t(usePublicClassStore().isDaviv ? 'l_justHost' : 'c_teacher'), name });
