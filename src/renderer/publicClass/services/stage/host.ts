/*
 * Lets the host invite, admit, refuse and remove guests, and keeps his view of each guest in step
 * with their messages. Each guest has one mark under his id and perhaps an entry among the
 * applicants; `settle` and `forget` change both together. Orders go out through `TeacherTalk`, and
 * most change the marks only once the message got through, while an invitation is marked before it
 * is sent. `followGuests` takes the guests' replies, which replace or remove the mark and so end
 * its countdown.
 */
import { t } from '@foundation/language';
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
import type { Notices, Person, PresentationService, StageHost, StageReports } from '../contract';
import type { RoomService } from '../room/room-service';
import { isMarked, mark, type ReceivedStep, type StageStep, type TeacherTalk } from './between-teachers';
import { answerTime, hasFreePlace, isNetworkGood } from './rules';

const isOnStage = (id: string) => useMulTeachersModule().getOnStageUserIds.includes(id);

/** In place of everything before it, an application too. */
function settle(id: string, name: TeacherStatus, countdown?: number, callback?: () => void): void {
  // Removes the applicant's entry along with the old mark, so nobody is listed as applying while
  // his mark says something else.
  useMulTeachersModule().subApplyUsersById(id);
  mark(id, name, countdown, callback);
}

interface Neighbours {
  room: Pick<RoomService, 'quitLive'>;
  notices: Notices;
  readonly presentation: Pick<PresentationService, 'endAbandoned'>;
}

/** The host's side of a round table: who is invited, who may come, and who has to go. */
export class LiveStageHost implements StageHost {
  constructor(
    private readonly services: Neighbours,
    private readonly talk: TeacherTalk,
    private readonly reports: StageReports,
  ) {
    this.followGuests();
  }

  async invite({ id, name }: Person): Promise<void> {
    // He has asked already, so the invitation becomes an agreement and no second question goes to
    // him.
    if (isMarked(id, 'appling')) return this.agree({ id, name });
    if (isOnStage(id) || !isNetworkGood(this.reports) || !hasFreePlace(this.reports)) return;
    const countdown = answerTime(useRoomModule().roomInfo.round_table_main_invite_time);
    // Before the sending has ended: the guest may be quicker.
    settle(id, 'inviting', countdown, () => {
      this.reports.emit('step', 'noAnswer', name);
      // Set without a countdown, so it goes by itself after a moment.
      settle(id, 'unresponse');
    });
    if (await this.talk.tell('inviteJoinLive', id, { countdown })) {
      report('invite_join_live', ownUserId(), id, '主讲人邀请讲师连麦');
    } else if (isMarked(id, 'inviting')) {
      // Only an unanswered `inviting` is withdrawn here; a reply that came during the sending has
      // already put another mark in its place.
      useTimersModule().removeTimer(id);
    }
  }

  async cancelInvite({ id, name }: Person): Promise<void> {
    // The message goes first. If it fails, the invitation still stands for the guest, so its mark
    // stays; if he came on stage meanwhile, there is nothing left to cancel.
    if (!(await this.talk.tell('cancelInvite', id)) || isOnStage(id)) return;
    settle(id, 'cancelInvite');
    this.reports.emit('step', 'inviteCancelled', name);
    report('cancel_invite', ownUserId(), id, '主讲人取消邀请');
  }

  async endLink({ id, name }: Person): Promise<void> {
    const title = t('l_confirmEndConnection', { x: name });
    const { room, notices, presentation } = this.services;
    if (!(await notices.isConfirmed({ title }))) return;
    try {
      // He is taken off the live before anything is marked or told. When this fails he is still
      // linked, so only the `failed` event follows.
      await room.quitLive(id);
    } catch (error) {
      this.reports.emit('failed', 'endLink', error);
      return;
    }
    // Nobody turns his page any more.
    void presentation.endAbandoned();
    settle(id, 'teacherQuitLive');
    this.reports.emit('step', 'linkEnded', name);
    // Told last, whether or not it gets through: his place has ended already, and his client uses
    // this step to end what he shows.
    await this.talk.tell('inviteQuitLive', id);
    report('invite_quit_live', ownUserId(), id, '主讲人把嘉宾踢下麦');
  }

  /** The guest's own client brings him onto the stage; only then is he connected. */
  async agree({ id, name }: Person): Promise<void> {
    if (!isNetworkGood(this.reports) || !hasFreePlace(this.reports)) return;
    if (!(await this.talk.tell('agreeOthersJoinLive', id))) return;
    report('agree_others_join_live', ownUserId(), id, '主讲人接受申请');
    // He may have come on stage while the message was being sent. A `joining` countdown started
    // now would report `notConnected` about a guest who is there.
    if (isOnStage(id)) return this.forget(id);
    // Agreement alone does not connect him. Unless another mark or `forget` ends this one in time,
    // the host learns that he did not arrive.
    settle(id, 'joining', JOINED_WITHIN_S, () => this.reports.emit('step', 'notConnected', name));
  }

  async refuse({ id, name }: Person): Promise<void> {
    // An application whose refusal was not sent stays open, so the host can answer it again.
    if (!(await this.talk.tell('refuseOthersJoinLive', id))) return;
    settle(id, 'refuse');
    this.reports.emit('step', 'applicantRefused', name);
    report('refuse_others_join_live', ownUserId(), id, '主讲人拒绝申请');
  }

  /** Whatever was asked of this teacher, or by him, is over. */
  forget(id: string): void {
    useMulTeachersModule().subApplyUsersById(id);
    useTimersModule().removeTimer(id);
  }

  private hear(step: StageStep, act: (message: ReceivedStep) => void): void {
    // Checked with each message: only the current host reacts, and steps sent under his own id are
    // left out.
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
      // Uses `mark`, not `settle`, which would remove the entry just added. When the time runs out
      // the entry goes too, without an event.
      mark(teacherId, 'appling', answerTime(countdown), () => teachers.subApplyUsersById(teacherId));
    });
    this.hear('applyCanceled', ({ teacherId }) => settle(teacherId, 'applyCanceled'));
    // The teacher who has accepted is told of only when the list has him on stage.
    this.hear('agreeJoinLive', ({ teacherId }) => this.forget(teacherId));
    this.hear('refuseJoinLive', ({ teacherId, teacherName }) => {
      // Replaces `inviting`, so the countdown of the invitation cannot report `noAnswer` after a
      // clear refusal.
      settle(teacherId, 'otherRefuse');
      this.reports.emit('step', 'invitationDeclined', teacherName);
    });
    this.hear('teacherQuitLive', ({ teacherId, teacherName }) => {
      // The guest has already quit by himself, so nothing is asked of the server here. This mark
      // gets its own countdown, unlike the one in `endLink`.
      settle(teacherId, 'teacherQuitLive', GUEST_GONE_S);
      this.reports.emit('step', 'guestQuit', teacherName);
    });
  }
}
