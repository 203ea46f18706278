/*
 * Lets the host and the guests of a round table agree by messages on who comes on stage. Each side
 * sends through one method and listens through handlers set up at construction, which look at the
 * role when a message arrives. Timers in the shared store are both the mark shown beside a name
 * and the time limit for an answer. Messages only arrange things: a guest's own client joins the
 * stage, after he accepts an invitation or the host agrees to his application.
 */
import type { TeacherMessages } from '@common/live-messages';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { isConfirmed } from '@foundation/ui/overlays/confirm';
import { toast } from '@foundation/ui/toast/toast';
import {
  isOwn,
  ownUserId,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useTimersModule,
} from '../../store';
import { report } from '../api/video-call-reports';
import type { ImService, Person, StageTeachers } from '../contract';
import type { HeatReports } from '../reports/heat-reports';
import type { RoomService } from '../room/room-service';
import { answerTime, hasFreePlace, isForMe, isNetworkGood, isSent } from './rules';

/**
 * As a remaining time this means that no limit runs, so it must not be taken for a time that is
 * over.
 */
const NO_LIMIT = -1;
/** The host may look for the guest who has gone. */
const GUEST_GONE_S = 30;

interface Neighbours {
  room: Pick<RoomService, 'quitLive'>;
  quorvoTim: ImService;
  heat: Pick<HeatReports, 'count'>;
}

/** The own place on stage, which other parts of the stage share. */
interface OwnPlace {
  join(): Promise<void>;
  quit(): Promise<void>;
  refresh(): Promise<void>;
}

/** At a round table: guests apply, the host invites; whoever is asked answers, or the time runs out. */
export class LiveStageTeachers implements StageTeachers {
  constructor(
    private readonly services: Neighbours,
    private readonly own: OwnPlace,
  ) {
    // Both sets of handlers are registered whatever the role, because each message is checked
    // against the role held at that moment.
    this.hearAsHost();
    this.hearAsGuest();
  }

  private async send<Kind extends keyof TeacherMessages>(
    kind: Kind,
    target?: string,
    data?: Partial<TeacherMessages[Kind]>,
  ): Promise<boolean> {
    const isOut = await isSent(this.services.quorvoTim.sendStatusSyncMsg(kind, data as never, target));
    // The stage is read again even when the message did not go out; the result tells callers
    // whether to go on with marks and notices.
    void this.own.refresh();
    return isOut;
  }

  /** A mark in the list that fades by itself, in place of every other one. */
  private mark(uid: string, name: string, countdown?: number, callback?: () => void): void {
    useTimersModule().replaceTimer({ uid, name, countdown, callback });
  }

  /**
   * Puts the label for the role before the quoted name, and reads the store on each call, so the
   * label follows its present state.
   */
  private named = (name: string) =>
    `${t(usePublicClassStore().isDaviv ? 'l_justHost' : 'c_teacher')}“${name}”`;

  /* The host */

  async invite({ id, name }: Person): Promise<void> {
    if (!isNetworkGood() || !hasFreePlace()) return;
    // The same span goes into the message and into the local mark, so host and guest count down
    // from one number.
    const countdown = answerTime(useRoomModule().roomInfo.round_table_main_invite_time);
    if (!(await this.send('inviteJoinLive', id, { countdown }))) return;
    // When the time runs out, the host is warned and 'unresponse' takes the place of 'inviting'.
    // That second mark has no callback, so the chain ends there.
    this.mark(id, 'inviting', countdown, () => {
      toast.warning(this.named(name) + t('l_lecturerNotAnswer'));
      this.mark(id, 'unresponse');
    });
    report('invite_join_live', ownUserId(), id, '主讲人邀请讲师连麦');
  }

  async cancelInvite({ id, name }: Person): Promise<void> {
    // If the withdrawal does not go out, the guest still sees the invitation; so the 'inviting'
    // mark stays as well.
    if (!(await this.send('cancelInvite', id))) return;
    this.mark(id, 'cancelInvite');
    toast.success(t('l_cancelInviteLecturer_1') + this.named(name) + t('l_cancelInviteLecturer_2'));
    report('cancel_invite', ownUserId(), id, '主讲人取消邀请');
  }

  async endLink({ id, name }: Person): Promise<void> {
    try {
      // The link is ended first and the guest told afterwards. If ending fails, he gets no message
      // about something that has not happened.
      await this.services.room.quitLive(id, 'user');
    } catch (error) {
      toast.error(failureText(error, t('l_failedEndChat')));
      return;
    }
    this.mark(id, 'teacherQuitLive');
    toast.warning(`${this.named(name)} ${t('l_smallEnd')}`);
    await this.send('inviteQuitLive', id);
    report('invite_quit_live', ownUserId(), id, '主讲人把嘉宾踢下麦');
  }

  /** His own client brings him onto the stage. */
  async agree({ id, name }: Person): Promise<void> {
    if (!hasFreePlace() || !isNetworkGood()) return;
    if (!(await this.send('agreeOthersJoinLive', id))) return;
    // Comes after the sending: an agreement that did not go out leaves the applicant in the list,
    // and the host can try again.
    this.forget(id);
    toast.success(t('l_lecturerConnected', { x: name }));
    report('agree_others_join_live', ownUserId(), id, '主讲人接受申请');
  }

  async refuse({ id, name }: Person): Promise<void> {
    if (!(await this.send('refuseOthersJoinLive', id))) return;
    // Must precede the new mark, because forgetting removes the timer of this teacher and would
    // take 'refuse' away with it.
    this.forget(id);
    this.mark(id, 'refuse');
    toast.warning(t('l_lecturerRejected', { x: name }));
    report('refuse_others_join_live', ownUserId(), id, '主讲人拒绝申请');
  }

  /** Whatever was asked of this teacher, or by him, is over. */
  forget(id: string): void {
    useMulTeachersModule().subApplyUsersById(id);
    useTimersModule().removeTimer(id);
  }

  private hearAsHost(): void {
    const { quorvoTim } = this.services;
    const teachers = useMulTeachersModule();
    const hear = <Kind extends 'requestJoinLive' | 'applyCanceled' | 'agreeJoinLive' | 'refuseJoinLive'>(
      kind: Kind | 'teacherQuitLive',
      act: (sender: { teacherId: string; teacherName: string; teacherImg: string }, data: object) => void,
    ) =>
      quorvoTim.on(kind, (message) => {
        // Works for the host alone and passes over his own messages. The same object is handed
        // over twice: once typed as the sender, once as loose data from which a handler may read
        // the countdown.
        if (useRoomModule().isHost && !isOwn(message.teacherId)) act(message, message);
      });

    hear('requestJoinLive', ({ teacherId, teacherName, teacherImg }, data) => {
      teachers.addApplyUsers({
        teacherId,
        headImage: teacherImg,
        nickName: teacherName,
        msgType: 'request',
      });
      const countdown = answerTime((data as { countdown?: number }).countdown);
      // The row in the list of applicants lives as long as the mark: when the guest's own
      // countdown runs out, the row goes too.
      this.mark(teacherId, 'appling', countdown, () => teachers.subApplyUsersById(teacherId));
    });
    hear('applyCanceled', ({ teacherId }) => {
      this.forget(teacherId);
      this.mark(teacherId, 'applyCanceled');
    });
    // The guest sends this after he has joined, so the host has nothing to start: he clears the
    // invitation and reads the stage again.
    hear('agreeJoinLive', ({ teacherId, teacherName }) => {
      this.forget(teacherId);
      toast.success(t('l_lecturerConnected', { x: teacherName }));
      void this.own.refresh();
    });
    hear('refuseJoinLive', ({ teacherId, teacherName }) => {
      this.mark(teacherId, 'otherRefuse');
      toast.warning(`${this.named(teacherName)} ${t('l_rejectToConnect')}`);
    });
    hear('teacherQuitLive', ({ teacherId, teacherName }) => {
      // The mark gets a longer, fixed time here, and no callback: when it ends, nothing further
      // happens.
      this.mark(teacherId, 'teacherQuitLive', GUEST_GONE_S);
      toast.warning(`${this.named(teacherName)} ${t('l_smallEnd')}`);
      void this.own.refresh();
    });
  }

  /* A guest */

  async apply(): Promise<void> {
    const { hostEnter, onStage } = useMulTeachersModule();
    // An application makes sense only while the host is present and this guest is off stage; these
    // two cases end without a notice from here.
    if (!hostEnter || onStage || !isNetworkGood() || !hasFreePlace()) return;
    const countdown = answerTime(useRoomModule().roomInfo.round_table_main_apply_time);
    const me = ownUserId();
    if (!(await this.send('requestJoinLive', me, { countdown }))) return;
    toast.info(t('l_waitApprove'));
    // After the time limit 'ignoreByHost' follows 'appling'. It is more than a display: while it
    // lasts, a late agreement by the host is still accepted.
    this.mark(me, 'appling', countdown, () => {
      toast.warning(t('l_presenterNotProcessInvitation'));
      this.mark(me, 'ignoreByHost');
    });
    report('request_join_live', me, '', '讲师申请连麦');
  }

  async cancelApplication(): Promise<void> {
    const me = ownUserId();
    // Taken away before the message goes out. An agreement that crosses with the withdrawal then
    // finds no running mark and does not bring the guest on stage.
    useTimersModule().removeTimer(me);
    await this.send('applyCanceled', me);
    report('apply_canceled', me, '', '讲师取消申请');
  }

  async accept(): Promise<void> {
    if (!hasFreePlace() || !isNetworkGood()) return;
    // Stops the countdown before joining; otherwise the invitation could be declared timed out
    // while the guest is on his way. The checks above come first, so a refusal there leaves the
    // invitation standing.
    this.endInvitation();
    if (!(await this.comeOnStage())) return;
    // The host hears of the acceptance only after the join has worked; after a failed one,
    // comeOnStage has shown the error and nothing is sent.
    await this.send('agreeJoinLive', ownUserId());
    report('agree_join_live', ownUserId(), this.hostId, '讲师接受邀请');
  }

  async decline(): Promise<void> {
    this.endInvitation();
    // Set after the invitation has ended, since that step removes the own timer. The mark stays
    // even if the message fails; the notice appears only when it went out.
    this.mark(ownUserId(), 'refuseInvite');
    if (await this.send('refuseJoinLive')) toast.warning(t('l_reject'));
    report('refuse_join_live', ownUserId(), this.hostId, '讲师拒绝邀请');
  }

  async leave(): Promise<void> {
    const me = ownUserId();
    if (!(await isConfirmed({ title: t('l_endLinkConfirm'), message: t('l_endLinkRemind') }))) return;
    try {
      // The place is given up before the host is told. If that fails, the guest remains on stage
      // and no message claims otherwise.
      await this.own.quit();
    } catch (error) {
      toast.error(failureText(error, t('l_failedEndChat')));
      return;
    }
    toast.success(t('l_endLink'));
    this.mark(me, 'quitLive');
    await this.send('teacherQuitLive', me);
    report('teacher_quit_live', me, this.hostId, '嘉宾主动下麦');
  }

  private get hostId(): string {
    // Empty until the room information names a host.
    return useRoomModule().roomInfo.round_table_main_user_id ?? '';
  }

  private endInvitation(): void {
    useMulTeachersModule().invitation = undefined;
    useTimersModule().removeTimer(ownUserId());
  }

  /**
   * The common way onto the stage for an accepted invitation and an approved application. A
   * failure is shown here and returned as false, and the heat is counted for successful joins
   * only.
   */
  private async comeOnStage(): Promise<boolean> {
    try {
      await this.own.join();
    } catch (error) {
      toast.error(failureText(error, t('l_failConnect')));
      return false;
    }
    this.services.heat.count('connect_heat');
    toast.success(t('l_connected'));
    return true;
  }

  /** The host's answer may come just after the time has run out, but not after a withdrawal. */
  private isWaitedFor(): boolean {
    // A mark that is not there counts as 0. With 12 left for 'appling', or none there but 3 for
    // 'ignoreByHost', the answer is yes; -1 is yes too, for want of a limit. After a withdrawal
    // both are 0, and the answer is no.
    const { appling = 0, ignoreByHost = 0 } = useTimersModule().timerOf(ownUserId()).left;
    return appling === NO_LIMIT || appling > 0 || ignoreByHost > 0;
  }

  private hearAsGuest(): void {
    const { quorvoTim } = this.services;
    const teachers = useMulTeachersModule();
    const hear = <
      Kind extends
        'inviteJoinLive' | 'cancelInvite' | 'inviteQuitLive' | 'agreeOthersJoinLive' | 'refuseOthersJoinLive',
    >(
      kind: Kind,
      act: (sender: { teacherName: string; teacherImg: string }, data: object) => void,
    ) =>
      quorvoTim.on(kind, (message) => {
        // The counterpart of the host's filter: the message must be meant for this user, and he
        // must not be the host.
        if (isForMe(message) && !useRoomModule().isHost) act(message, message);
      });

    hear('inviteJoinLive', ({ teacherName, teacherImg }, data) => {
      // Who is on stage already has no use for an invitation, so neither the invitation nor its
      // countdown is set.
      if (teachers.onStage) return;
      teachers.invitation = { name: teacherName, avatar: teacherImg };
      this.mark(ownUserId(), 'beInviting', answerTime((data as { countdown?: number }).countdown), () => {
        // Clears the invitation first; its removal of the own timer would otherwise take the
        // 'inviteTimeout' mark with it.
        this.endInvitation();
        toast.warning(t('l_inviteTimeout'));
        this.mark(ownUserId(), 'inviteTimeout');
      });
    });
    hear('cancelInvite', () => {
      this.endInvitation();
      this.mark(ownUserId(), 'cancelInvite');
    });
    hear('inviteQuitLive', () => {
      toast.warning(t('l_presenterEnd'));
      // The host has ended the link on his side before sending this, so a failure to quit is not
      // shown. The empty catch also keeps it from becoming an unhandled rejection.
      void this.own.quit().catch(() => {});
      this.mark(ownUserId(), 'endedByHost');
    });
    hear('agreeOthersJoinLive', () => {
      if (!this.isWaitedFor()) return;
      // Ends the application's countdown before joining, so that no warning about a silent host
      // appears meanwhile.
      useTimersModule().removeTimer(ownUserId());
      void this.comeOnStage();
    });
    hear('refuseOthersJoinLive', () => {
      toast.warning(t('l_presenterDeclined'));
      this.mark(ownUserId(), 'beenRefused');
    });
  }
}
