/*
 * Links students to the stage by server commands, and keeps the shared lists of applicants and
 * connections in step with the server. Messages serve as signals: they lead to a fresh request
 * instead of changing the lists themselves, and a timer begun on entering the room repeats the
 * look. An invitation or an agreement first passes the checks for network or stage and for seats;
 * once an order has been sent, the lists are read again whether it succeeded or failed. Outcomes
 * leave through the reports as 'step', 'refused' or 'failed'.
 */
import { ConnectModes, ConnectStates, LARGEST_STAGE, type ConnectMode } from '@common/live-messages';
import { carryOut, InStep, leaveTrace } from '@foundation/http';
import { t } from '@foundation/language';
import { Turns } from '@foundation/utilities/turns';
import { publicClassIpc } from '../../bridge';
import { CONNECTIONS_POLL_MS } from '../../constants/times';
import { ownUserId, useMeetingListModule, useMulTeachersModule, useRoomModule } from '../../store';
import { connectCommands } from '../api';
import type { ImService, Notices, Person, StageReports, StageStudents } from '../contract';
import type { LiveAnalytics } from '../reports/live-analytics';
import type { LiveErrorReports } from '../reports/error-reports';
import type { RoomService } from '../room/room-service';
import { hasFreePlace, isNetworkGood } from './rules';

/** About the state of his connection. */
const isFree = (state: number) => state === 0;
/**
 * Waiting itself does not count: a student who has yet to answer is not accepted.
 */
const isAccepted = (state: number) => state > ConnectStates.waiting;

/** An invited student holds a place until he answers. */
function hasFreeSeat(reports: StageReports): boolean {
  if (!hasFreePlace(reports)) return false;
  // Strictly below the limit, because the newcomer needs a seat himself: with LARGEST_STAGE seats
  // taken, the reason is emitted and the answer is no.
  if (useMulTeachersModule().getOnSeatCount < LARGEST_STAGE) return true;
  reports.emit('refused', 'placesTaken');
  return false;
}

/** Where an invitation comes from: the list of students, or the chat. */
const PLACES = { 1: '在线学员列表', 2: '讨论/问答区' } as const;

interface Neighbours {
  room: RoomService;
  quorvoTim: ImService;
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
  sensorsLogService: Pick<LiveAnalytics, 'click'>;
  notices: Notices;
}

/** Students apply or are invited, and are linked; the server keeps the lists. */
export class LiveStageStudents implements StageStudents {
  private readonly turns = new Turns();
  /** Time in which an invited student can answer; only a message says it. */
  private windowMs: number | undefined;

  constructor(
    private readonly services: Neighbours,
    private readonly refreshStage: () => Promise<void>,
    private readonly reports: StageReports,
  ) {
    const { quorvoTim } = services;
    const list = useMeetingListModule();
    const everything = () => void this.refresh();
    const connecting = (message?: { timeout?: number }) => {
      // A missing, zero or unreadable timeout keeps the earlier value: '30000' sets 30000, while a
      // message without one gives NaN and falls back. It is set before the refresh, which hands it
      // on with the list.
      this.windowMs = Number(message?.timeout) || this.windowMs;
      void this.refreshConnecting();
      void refreshStage();
    };
    quorvoTim.on('txIm-enter-room', () => this.poll());
    quorvoTim.on('apply_connect', () => {
      // The mark for news is needed only while the list is closed; with the list open the
      // applicant is seen anyway.
      list.showNewPoint = !list.showMeetingList;
      void this.refreshApplicants();
    });
    quorvoTim.on('cancel_apply', () => void this.refreshApplicants());
    quorvoTim.on('agree_apply', (message) => {
      connecting(message);
      void this.refreshApplicants();
    });
    // These hand their message on, because it may carry the time to answer. The kinds in the next
    // loop call without it, so they leave the remembered time as it is.
    for (const kind of ['invite_connect', 'agree_invite'] as const) quorvoTim.on(kind, connecting);
    for (const kind of ['cancel_invite', 'reject_connect', 'timeout_connect', 'updateOnlineList'] as const) {
      quorvoTim.on(kind, () => connecting());
    }
    const room = useRoomModule();
    // The message about the switch sets the store at once, and this request then brings in the
    // state that the server holds.
    const applications = new InStep(async () => {
      room.openStuMeeting = (await connectCommands.getConnectSwitch()).state !== 0;
    });
    quorvoTim.on('txIm-enter-room', () => void applications.update());
    quorvoTim.on('connect_switch', ({ switch: isOpen }) => {
      // Number comes first because the text '0' is truthy: Boolean('0') would open the
      // applications, Boolean(Number('0')) closes them.
      room.openStuMeeting = Boolean(Number(isOpen));
      void applications.update();
      everything();
    });
    for (const kind of ['forbid_user_info', 'pauseLive', 'endLive'] as const) quorvoTim.on(kind, everything);
  }

  private polling: ReturnType<typeof setInterval> | undefined;

  /** Finds changes that no message has told, or that a failed request has missed. */
  private poll(): void {
    void this.refresh();
    // Entering the room may be told more than once; ??= keeps the one timer, while the look above
    // is repeated on every entry.
    this.polling ??= setInterval(() => {
      void this.refresh();
      void this.refreshStage();
    }, CONNECTIONS_POLL_MS);
  }

  async refresh(): Promise<void> {
    // The two lists load side by side, and a failure of one is caught in its own load, so it does
    // not stop the other.
    await Promise.all([this.refreshApplicants(), this.refreshConnecting()]);
  }

  /** A failed look keeps the old list: the next one follows. */
  private async load(about: string, task: () => Promise<void>): Promise<void> {
    await this.turns.take(about, task).catch(publicClassIpc.logFailure);
  }

  private refreshApplicants(): Promise<void> {
    return this.load('applicants', async () => {
      const { list, total } = await connectCommands.getUserList();
      const store = useMeetingListModule();
      // An answer without a list leaves the old rows standing. The count is read apart from it:
      // '12' becomes 12, a missing total 0.
      if (Array.isArray(list)) store.updateApplyList(list);
      store.applyCount = Number(total) || 0;
    });
  }

  private refreshConnecting(): Promise<void> {
    return this.load('connecting', async () => {
      // The time to answer belongs to one look, so it is taken out before the request. Clearing it
      // afterwards would wipe out a value that a message brought meanwhile. After a failure it is
      // put back only if nothing newer came: with 30000 taken and 60000 told during the request,
      // 60000 stays.
      const { windowMs } = this;
      this.windowMs = undefined;
      const { list, total } = await connectCommands.getConnectingList().catch((error: unknown) => {
        // The next look needs it.
        this.windowMs ??= windowMs;
        throw error;
      });
      const store = useMeetingListModule();
      if (Array.isArray(list)) store.updateOnStageList(list, windowMs);
      store.notApplyCount = Number(total) || 0;
    });
  }

  /**
   * One button with several meanings, decided in order: a student in the connection list is
   * unlinked, an applicant is answered, and anybody else gets an invitation. Failures are emitted,
   * not thrown.
   */
  async invite(student: Person, mode: ConnectMode, source: 1 | '2'): Promise<void> {
    if (!isNetworkGood(this.reports)) return;
    const { applyList, onStageList } = useMeetingListModule();
    const isStudent = ({ user_id }: { user_id: string }) => user_id === student.id;
    if (!useMulTeachersModule().onStage || !useRoomModule().isStreaming)
      return this.reports.emit('refused', 'notOnStage');
    const report = (what: string) => this.services.sensorsLogService.click(`${PLACES[source]} - ${what}`);
    // Stands before the check for seats, so that a full stage does not keep the teacher from
    // ending a link.
    if (onStageList.some(isStudent)) {
      report('结束连麦');
      await this.end(student);
      return;
    }
    if (!hasFreeSeat(this.reports)) return;
    const applicant = applyList.find(isStudent);
    // The question names the mode that the applicant asked for; the mode of the click plays no
    // part here.
    if (applicant) return this.agreeAfterQuestion(student, applicant.connect_mode === ConnectModes.video);
    const { wx_nickname = '', wx_avatar = '' } = useRoomModule().roomInfo;
    const teacher = { id: ownUserId(), name: wx_nickname, avatar: wx_avatar };
    const type = source === 1 ? 'online_list' : 'discuss';
    // The empty avatar is a default: an avatar that the student brings along overwrites it.
    const invite = () => connectCommands.inviteConnect(source, teacher, { avatar: '', ...student }, mode);
    try {
      // Any state but free proves that the invitation arrived, as the student may still be waiting
      // to answer. Agreeing to an application asks for more and uses isAccepted.
      await this.carryOut(student.id, invite, (state) => !isFree(state));
      this.reports.emit(
        'step',
        mode === ConnectModes.video ? 'invitedByVideo' : 'invitedByVoice',
        student.name,
      );
      report(mode === 1 ? '邀请视频连麦' : '邀请语音连麦');
      this.report('inviteConnect', { type });
    } catch (error) {
      this.report('inviteConnect', { err: String(error), type });
      this.reports.emit('failed', 'student', error);
    }
    // Reached after success and failure alike, since the catch above does not throw again.
    void this.refreshConnecting();
  }

  /** The student has asked himself: that is answered instead. */
  private async agreeAfterQuestion(student: Person, isVideo: boolean): Promise<void> {
    const title = t(isVideo ? 'l_studentIsApplyingVideo' : 'l_studentIsApplyingVoice');
    if (await this.services.notices.isConfirmed({ title, confirmText: t('l_acceptApplication') })) {
      // Agreeing checks stage and seats once more, because both may have changed while the
      // question stood open. It has already emitted its failure by the time it rejects, so here
      // the error only leaves a trace.
      await this.agree(student).catch(leaveTrace);
    }
  }

  /**
   * Unlike the other orders this one rejects when it is refused or fails, so that the caller can
   * tell that nobody was linked. The reports hear of it first.
   */
  async agree({ id, name }: Person): Promise<void> {
    if (!useMulTeachersModule().onStage || !useRoomModule().isStreaming) {
      this.reports.emit('refused', 'notOnStage');
      throw new Error('Only who is on stage in a running live can link students');
    }
    if (!hasFreeSeat(this.reports)) throw new Error('The stage is full');
    try {
      await this.carryOut(id, () => connectCommands.agreeApplyConnect(id), isAccepted);
    } catch (error) {
      this.report('agree_applied', { err: String(error), type: 'meeting' });
      this.reports.emit('failed', 'student', error);
      throw error;
    } finally {
      // Runs before the error goes on to the caller, and also after success; a refusal further up
      // sends no request and skips it.
      void this.refresh();
    }
    this.report('agree_applied', { type: 'meeting' });
    this.reports.emit('step', 'studentAccepted', name);
  }

  async refuse({ id }: Person): Promise<void> {
    // Done when the student's state is back at 0. Success is not announced; a failure is emitted
    // by tell.
    await this.tell(this.carryOut(id, () => connectCommands.refuseApplyConnect(id), isFree));
  }

  async cancelInvite({ id, name }: Person): Promise<void> {
    const isDone = await this.tell(this.carryOut(id, () => connectCommands.cancelInviteConnect(id), isFree));
    if (isDone) this.reports.emit('step', 'inviteWithdrawn', name);
  }

  /**
   * Gives true only when the link has ended: both a declined question and a failed request give
   * false. Nothing is sent before the teacher confirms.
   */
  async end({ id, name }: Person): Promise<boolean> {
    const title = t('l_confirmEndConnection', { x: name });
    if (!(await this.services.notices.isConfirmed({ title }))) return false;
    const isDone = await this.tell(this.services.room.quitLive(id));
    if (isDone) this.reports.emit('step', 'linkEnded', name);
    return isDone;
  }

  private report(api_url: string, api_msg: object): void {
    this.services.quorvoErrorReport.report({ api_url, api_msg });
  }

  /** A lost answer is no refusal: the student's state tells whether the order is carried out. */
  private carryOut(id: string, send: () => Promise<unknown>, isDone: (state: number) => boolean) {
    return carryOut(send, async () => {
      const { connect_state } = await connectCommands.getStudentStatus(id);
      // The check gives true or undefined, not false: a state that does not fit yet is no proof
      // that the order failed.
      return isDone(connect_state) || undefined;
    });
  }

  /**
   * Takes a request that is already running and turns its end into true or false, so callers need
   * no catch of their own. Both lists and the stage are read again in either case, since a failed
   * order may still have changed something.
   */
  private async tell(request: Promise<unknown>): Promise<boolean> {
    try {
      await request;
      return true;
    } catch (error) {
      this.reports.emit('failed', 'student', error);
      return false;
    } finally {
      void this.refresh();
      void this.refreshStage();
    }
  }
}
