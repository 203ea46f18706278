/*
 * Carries a teacher's own side of joining a round table, both what he chooses and what the host
 * sends him. His choices send steps through `TeacherTalk`, while the handlers set up in
 * `followHost` take the host's steps. Both sides share the invitation in the store and the mark
 * under his own id, which tell whether a question is still open. An accepted invitation and a
 * granted application both end in `comeOnStage`, which joins through the given place and reports
 * the result as an event.
 */
import { t } from '@foundation/language';
import { ownUserId, useMulTeachersModule, useRoomModule, useTimersModule } from '../../store';
import { report } from '../api/video-call-reports';
import type { Notices, StageGuest, StageReports } from '../contract';
import type { HeatReports } from '../reports/heat-reports';
import { isMarked, mark, type ReceivedStep, type StageStep, type TeacherTalk } from './between-teachers';
import { answerTime, hasFreePlace, isForMe, isNetworkGood } from './rules';
import { stageText } from './texts';

/** The own place on stage. */
interface OwnPlace {
  join(): Promise<void>;
  quit(): Promise<void>;
  /** The host has taken it: what this teacher shows ends with it. */
  lose(): void;
}

/** A guest's side of a round table: he applies, or answers the host. */
export class LiveStageGuest implements StageGuest {
  constructor(
    private readonly heat: Pick<HeatReports, 'count'>,
    private readonly talk: TeacherTalk,
    private readonly place: OwnPlace,
    private readonly notices: Notices,
    private readonly reports: StageReports,
  ) {
    this.followHost();
  }

  private get hostId(): string {
    return useRoomModule().roomInfo.round_table_main_user_id ?? '';
  }

  async apply(): Promise<void> {
    const { hostEnter, onStage, invitation } = useMulTeachersModule();
    // An open invitation already holds the host's consent, so applying answers it instead of
    // sending a new request.
    if (invitation) return this.accept();
    // With no host present, or when already on stage, this ends without an event. Places are
    // looked at only after the network has passed.
    if (!hostEnter || onStage || !isNetworkGood(this.reports) || !hasFreePlace(this.reports)) return;
    const countdown = answerTime(useRoomModule().roomInfo.round_table_main_apply_time);
    const me = ownUserId();
    // Before the sending has ended: the host may be quicker.
    mark(me, 'appling', countdown, () => {
      this.reports.emit('ownStep', 'noAnswer');
      // This mark still counts in `hasApplied`, so an agreement that arrives just after the
      // countdown brings him on stage while the mark lasts.
      mark(me, 'ignoreByHost');
    });
    const isOut = await this.talk.tell('requestJoinLive', me, { countdown });
    // Takes away only a mark that still says `appling`; an answer that came during the sending has
    // set its own.
    if (!isOut) return this.forget('appling');
    // The host may have agreed or refused before the sending ended. The mark is then gone or
    // replaced, and `applied` would come after the result.
    if (isMarked(me, 'appling')) this.reports.emit('ownStep', 'applied');
    report('request_join_live', me, '', '讲师申请连麦');
  }

  async cancelApplication(): Promise<void> {
    const me = ownUserId();
    // Goes before the message, so that an agreement already on its way finds no application and is
    // ignored.
    useTimersModule().removeTimer(me);
    await this.talk.tell('applyCanceled', me);
    report('apply_canceled', me, '', '讲师取消申请');
  }

  async accept(): Promise<void> {
    // Both checks come before `endQuestions`, so an invitation that cannot be followed now stays
    // open.
    if (!hasFreePlace(this.reports) || !isNetworkGood(this.reports)) return;
    this.endQuestions();
    // The host is told only after the join has succeeded, because his client drops its mark for
    // this guest on `agreeJoinLive`.
    if (!(await this.comeOnStage())) return;
    await this.talk.tell('agreeJoinLive', ownUserId());
    report('agree_join_live', ownUserId(), this.hostId, '讲师接受邀请');
  }

  async decline(): Promise<void> {
    // Must come before the new mark: it removes whatever mark stands under the own id.
    this.endQuestions();
    mark(ownUserId(), 'refuseInvite');
    if (await this.talk.tell('refuseJoinLive')) this.reports.emit('ownStep', 'invitationDeclined');
    report('refuse_join_live', ownUserId(), this.hostId, '讲师拒绝邀请');
  }

  async leave(): Promise<void> {
    const me = ownUserId();
    const question = { title: t('l_endLinkConfirm'), message: t('l_endLinkRemind') };
    if (!(await this.notices.isConfirmed(question))) return;
    try {
      // If quitting fails, he keeps his place: no mark is set and the host hears nothing.
      await this.place.quit();
    } catch (error) {
      this.reports.emit('failed', 'endLink', error);
      return;
    }
    this.reports.emit('ownStep', 'linkEnded');
    mark(me, 'quitLive');
    await this.talk.tell('teacherQuitLive', me);
    report('teacher_quit_live', me, this.hostId, '嘉宾主动下麦');
  }

  /** After a break that cost him his place. The host may have wanted that, so he decides anew. */
  async askBack(): Promise<void> {
    // Read once, for the wording of the button. `apply` looks at the host again, so one who left
    // during the question ends it there.
    const mayApply = useMulTeachersModule().hostEnter;
    const isWanted = await this.notices.isConfirmed({
      title: stageText('placeLost'),
      confirmText: t(mayApply ? 'l_applyConnect' : 'c_iKnow'),
      ...(mayApply ? {} : { cancelText: '' }),
    });
    if (isWanted) await this.apply();
  }

  /** Nobody asks any more, and nobody waits for an answer. */
  endQuestions(): void {
    useMulTeachersModule().invitation = undefined;
    useTimersModule().removeTimer(ownUserId());
  }

  private forget(name: 'appling'): void {
    if (isMarked(ownUserId(), name)) useTimersModule().removeTimer(ownUserId());
  }

  /**
   * Does not reject: a failed join becomes an event and false, so `accept` can stop before telling
   * the host.
   */
  private async comeOnStage(): Promise<boolean> {
    try {
      await this.place.join();
    } catch (error) {
      this.reports.emit('failed', 'join', error);
      return false;
    }
    this.heat.count('connect_heat');
    this.reports.emit('ownStep', 'linked');
    return true;
  }

  /** The host's answer may come just after the time has run out, but not after a withdrawal. */
  private hasApplied = () => isMarked(ownUserId(), 'appling') || isMarked(ownUserId(), 'ignoreByHost');

  /**
   * The role is looked up with each message, not once at the start, so the handlers fall silent
   * while this teacher is host.
   */
  private hear(step: StageStep, act: (message: ReceivedStep) => void): void {
    this.talk.hear(step, (message) => isForMe(message) && !useRoomModule().isHost, act);
  }

  private followHost(): void {
    const teachers = useMulTeachersModule();
    const me = ownUserId();
    this.hear('inviteJoinLive', ({ teacherName, teacherImg, countdown }) => {
      if (teachers.onStage) return;
      // Teacher and guest have asked each other at the same time, so both have agreed.
      if (isMarked(me, 'appling')) return void this.accept();
      teachers.invitation = { name: teacherName, avatar: teacherImg };
      mark(me, 'beInviting', answerTime(countdown), () => {
        // Clears the invitation first; called after `mark`, it would take the `inviteTimeout` mark
        // away as well.
        this.endQuestions();
        this.reports.emit('ownStep', 'invitationExpired');
        mark(me, 'inviteTimeout');
      });
    });
    this.hear('cancelInvite', () => {
      // A withdrawal that comes after he has answered finds no invitation and leaves the newer
      // mark alone.
      if (!teachers.invitation) return;
      this.endQuestions();
      mark(me, 'cancelInvite');
    });
    this.hear('inviteQuitLive', () => {
      this.reports.emit('ownStep', 'endedByHost');
      this.place.lose();
      mark(me, 'endedByHost');
    });
    this.hear('agreeOthersJoinLive', () => {
      if (!this.hasApplied()) return;
      // Stops the countdown before joining, or it could report `noAnswer` while the join is still
      // running.
      this.endQuestions();
      void this.comeOnStage();
    });
    this.hear('refuseOthersJoinLive', () => {
      // Ignored after a withdrawal. Otherwise `beenRefused` replaces the running mark, and its
      // countdown with it.
      if (!this.hasApplied()) return;
      this.reports.emit('ownStep', 'applicationRefused');
      mark(me, 'beenRefused');
    });
  }
}
