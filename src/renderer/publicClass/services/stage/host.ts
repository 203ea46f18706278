import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { isConfirmed } from '@foundation/ui/overlays/confirm';
import { toast } from '@foundation/ui/toast/toast';
import { JOINED_WITHIN_S, GUEST_GONE_S } from '../../constants/times';
import {
  isOwn,
  ownUserId,
  useMulTeachersModule,
  useRoomModule,
  useTimersModule,
  type TeacherStatus,
} from '../../store';
import { report } from '../api/video-call-reports';
import type { Person, StageHost } from '../contract';
import type { RoomService } from '../room/room-service';
import {
  isMarked,
  mark,
  teacherNamed,
  type ReceivedStep,
  type StageStep,
  type TeacherTalk,
} from './between-teachers';
import { answerTime, hasFreePlace, isNetworkGood } from './rules';
import { stageText } from './texts';

const isOnStage = (id: string) => useMulTeachersModule().getOnStageUserIds.includes(id);

/** In place of everything before it, an application too. */
function settle(id: string, name: TeacherStatus, countdown?: number, callback?: () => void): void {
  useMulTeachersModule().subApplyUsersById(id);
  mark(id, name, countdown, callback);
}

/** The host's side of a round table: who is invited, who may come, and who has to go. */
export class LiveStageHost implements StageHost {
  constructor(
    private readonly room: Pick<RoomService, 'quitLive'>,
    private readonly talk: TeacherTalk,
  ) {
    this.followGuests();
  }

  async invite({ id, name }: Person): Promise<void> {
    if (isMarked(id, 'appling')) return this.agree({ id, name });
    if (isOnStage(id) || !isNetworkGood() || !hasFreePlace()) return;
    const countdown = answerTime(useRoomModule().roomInfo.round_table_main_invite_time);
    // Before the sending has ended: the guest may be quicker.
    settle(id, 'inviting', countdown, () => {
      toast.warning(teacherNamed(name) + t('l_lecturerNotAnswer'));
      settle(id, 'unresponse');
    });
    if (await this.talk.tell('inviteJoinLive', id, { countdown })) {
      report('invite_join_live', ownUserId(), id, '主讲人邀请讲师连麦');
    } else if (isMarked(id, 'inviting')) {
      useTimersModule().removeTimer(id);
    }
  }

  async cancelInvite({ id, name }: Person): Promise<void> {
    if (!(await this.talk.tell('cancelInvite', id)) || isOnStage(id)) return;
    settle(id, 'cancelInvite');
    toast.success(t('l_cancelInviteLecturer_1') + teacherNamed(name) + t('l_cancelInviteLecturer_2'));
    report('cancel_invite', ownUserId(), id, '主讲人取消邀请');
  }

  async endLink({ id, name }: Person): Promise<void> {
    if (!(await isConfirmed({ title: t('l_confirmEndConnection', { x: name }) }))) return;
    try {
      await this.room.quitLive(id);
    } catch (error) {
      toast.error(failureText(error, t('l_failedEndChat')));
      return;
    }
    settle(id, 'teacherQuitLive');
    toast.success(stageText('linkEnded', { name }));
    await this.talk.tell('inviteQuitLive', id);
    report('invite_quit_live', ownUserId(), id, '主讲人把嘉宾踢下麦');
  }

  /** His own client brings him onto the stage; only then is he connected. */
  async agree({ id, name }: Person): Promise<void> {
    if (!isNetworkGood() || !hasFreePlace()) return;
    if (!(await this.talk.tell('agreeOthersJoinLive', id))) return;
    report('agree_others_join_live', ownUserId(), id, '主讲人接受申请');
    if (isOnStage(id)) return this.forget(id);
    settle(id, 'joining', JOINED_WITHIN_S, () => toast.warning(stageText('notConnected', { name })));
  }

  async refuse({ id, name }: Person): Promise<void> {
    if (!(await this.talk.tell('refuseOthersJoinLive', id))) return;
    settle(id, 'refuse');
    toast.warning(t('l_lecturerRejected', { x: name }));
    report('refuse_others_join_live', ownUserId(), id, '主讲人拒绝申请');
  }

  /** Whatever was asked of this teacher, or by him, is over. */
  forget(id: string): void {
    useMulTeachersModule().subApplyUsersById(id);
    useTimersModule().removeTimer(id);
  }

  private hear(step: StageStep, act: (message: ReceivedStep) => void): void {
    this.talk.hear(step, ({ teacherId }) => useRoomModule().isHost && !isOwn(teacherId), act);
  }

  private followGuests(): void {
    const teachers = useMulTeachersModule();
    this.hear('requestJoinLive', ({ teacherId, teacherName, teacherImg, countdown }) => {
      teachers.addApplyUsers({
        teacherId,
        headImage: teacherImg,
        nickName: teacherName,
        msgType: 'request',
      });
      mark(teacherId, 'appling', answerTime(countdown), () => teachers.subApplyUsersById(teacherId));
    });
    this.hear('applyCanceled', ({ teacherId }) => settle(teacherId, 'applyCanceled'));
    // That he is connected is told when the list has him on stage.
    this.hear('agreeJoinLive', ({ teacherId }) => this.forget(teacherId));
    this.hear('refuseJoinLive', ({ teacherId, teacherName }) => {
      settle(teacherId, 'otherRefuse');
      toast.warning(`${teacherNamed(teacherName)}${t('l_rejectToConnect')}`);
    });
    this.hear('teacherQuitLive', ({ teacherId, teacherName }) => {
      settle(teacherId, 'teacherQuitLive', GUEST_GONE_S);
      toast.warning(`${teacherNamed(teacherName)}${t('l_smallEnd')}`);
    });
  }
}
