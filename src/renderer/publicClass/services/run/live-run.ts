import type { LiveSystemRecords } from '@common/live-messages';
import { LessonStates } from '@foundation/constants';
import { carryOut, isUnanswered, InStep } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../../bridge';
import type { RoomInfo } from '../../records';
import {
  isOwn,
  ownUserId,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../../store';
import type { AvService, ImService, LayoutService, RunEvents, RunService, StageService } from '../contract';
import type { LiveErrorReports } from '../reports/error-reports';
import { reportedStep } from '../reports/reported-step';
import type { RoomService } from '../room/room-service';

/** Waits between two looks whether the stream has reached the viewers. */
const PUSH_CHECKS_MS = [600, 1200, 2400, 4800, 5000];
/** Whoever closes the window waits no longer for the server. */
const LONGEST_CLOSE_MS = 4000;
/** For each of his last words: to the others, and to the messaging service. */
const LONGEST_GOODBYE_MS = 500;
const LONGEST_END_MS = 5000;
const STOPPED = 1;
const NOT_PUSHED = [0, 2];

const log = (error: unknown) => publicClassIpc.consoleLog(error, 'warn');
const wait = (milliseconds: number) => new Promise<void>((resolve) => setTimeout(resolve, milliseconds));

interface Neighbours {
  room: RoomService;
  quorvoTim: ImService;
  quorvoTrtc: Pick<AvService, 'exitRoom' | 'on'>;
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
  readonly layouts: Pick<LayoutService, 'begin' | 'insist'>;
  readonly stage: Pick<StageService, 'quit'>;
}

/** Start, pause and end of the live, and its hand-over from one teacher to another. */
export class LiveRun extends TinyEventEmitter<RunEvents> implements RunService {
  hasLeft = false;
  private starting: Promise<void> | undefined;
  /** The stream of a start is on its way to the viewers. */
  private isComing = false;
  /** Counts the steps of starts: the server's word from before one is out of date. */
  private steps = 0;
  /** The live stopped without its teacher: what he showed waits for his return. */
  private isBrokenOff = false;
  private readonly record: InStep;

  constructor(private readonly services: Neighbours) {
    super();
    const { room, quorvoTim, quorvoTrtc } = services;
    this.record = new InStep(async () => {
      const { steps } = this;
      const info = await room.getRoundTableData();
      if (steps === this.steps) this.follow(info);
      else void this.record.update();
    });
    // What a teacher says of the live may be late, and what was said while this client entered is lost.
    for (const kind of ['txIm-enter-room', 'startLive', 'pauseStreaming', 'pauseLive', 'endLive'] as const) {
      quorvoTim.on(kind, () => void this.record.update());
    }
    // The server may have given up the stream of whoever was away.
    quorvoTrtc.on('onConnectionRecovery', () => void this.record.update());
    quorvoTim.on('startLive', () => (useRoomModule().hasStartLive = true));
    quorvoTim.on('tickTeacher', (notice) => this.hearTakeOver(notice));
  }

  /** The teacher has left, or goes on with another client. */
  private get isOut(): boolean {
    return this.hasLeft || useStatusBarModule().singleTick;
  }

  /** The server's word: whether the viewers get the live, and from whom. */
  private follow({ push_state, main_teacher, main_user_id, alive_state_num }: RoomInfo): void {
    const room = useRoomModule();
    const wasPushed = room.streamPushing;
    const isPushed = push_state === 1;
    const isNews = isPushed && !(wasPushed && room.roomInfo.main_user_id === main_user_id);
    room.isStreaming = isPushed;
    room.roomEnd = alive_state_num === LessonStates.AFTER_CLASS;
    // Whoever starts after a pause takes the live from nobody.
    const presenter = isPushed ? { main_teacher, main_user_id } : { main_teacher: '', main_user_id: '' };
    Object.assign(room.roomInfo, { push_state, alive_state_num, ...presenter });
    if (isNews) this.emit('confirmed', isOwn(main_user_id));

    if (!usePublicClassStore().inClass || this.starting || this.isComing || this.isOut) return;
    if (!isPushed && wasPushed) {
      this.isBrokenOff = true;
      this.emit('stopped');
    } else if (!isPushed) this.takeStartBack();
    else if (!room.isRoundTable && !isOwn(main_user_id)) {
      this.giveUp({ teacherId: main_user_id, teacherName: main_teacher, teacherImg: '' });
    }
  }

  /* Start */

  /** Resolves when the server has taken the live; "confirmed" follows when viewers get it. */
  start(): Promise<void> {
    this.starting ??= this.runStart().finally(() => (this.starting = undefined));
    return this.starting;
  }

  private async runStart(): Promise<void> {
    const { room, quorvoTim, quorvoErrorReport, layouts } = this.services;
    const { isRoundTable } = useRoomModule();
    const { iscameraOn, micOn } = useStatusBarModule();
    const isNewOnStage = !isRoundTable && !useMulTeachersModule().onStage;
    const isOnAir = async () => (await this.isOnAir()) || undefined;
    const api_msg = isRoundTable ? 'roundTable' : 'default';
    quorvoErrorReport.report({ api_url: 'start_live', api_code: 200, api_msg });
    try {
      if (!isRoundTable) await reportedStep('join_live', room.userJoinLive(iscameraOn, micOn));
      await layouts.begin();
      if (this.isOut) throw new Error('The teacher has left before the start');
      await reportedStep(
        'start_live',
        carryOut<unknown>(() => room.startStreamMixin(), isOnAir),
      );
    } catch (error) {
      quorvoErrorReport.report({ api_url: 'start_live_incomplete', api_code: 500, api_msg: error });
      // Another teacher was quicker: the stage is his.
      if (isNewOnStage && !this.isOut) await this.services.stage.quit().catch(log);
      throw error;
    }
    usePublicClassStore().lessonState = LessonStates.IN_CLASS;
    useRoomModule().theirLive = true;
    LocalStore.setData({
      hadStartLive: { aliveId: useRoomModule().roomInfo.alive_id, liveStartTime: Date.now() },
    });
    if (!isRoundTable) room.changeLecture().catch(log);
    // Nothing of an earlier run is shown any more, but what this teacher has opened for this one.
    if (!usePublicClassStore().useCourseIsMe) {
      room.cancelWebCourseware().catch(log);
      quorvoTim.sendSysIm({ system_type: 0, system_action: 'cancelCourseware' }).catch(log);
    }
    this.emit('started');
    this.isComing = true;
    this.steps += 1;
    void this.followPush();
  }

  private async isOnAir(): Promise<boolean> {
    const { push_state, main_user_id } = await this.services.room.getRoundTableData();
    return push_state === 1 && isOwn(main_user_id);
  }

  /** The server needs a while; only its clear word that nothing is sent ends the live again. */
  private async followPush(): Promise<void> {
    const { room } = this.services;
    let state: number | undefined;
    for (const pause of [0, ...PUSH_CHECKS_MS]) {
      await wait(pause);
      state = await room.getPushState().then(
        ({ push_state }) => push_state,
        () => undefined,
      );
      if (state === 1 || !usePublicClassStore().inClass) break;
    }
    this.isComing = false;
    this.steps += 1;
    if (state === 1) publicClassReport({ key: 'stream_push_success', topic: 'startLive:coreAPI' });
    if (state === undefined || ![1, ...NOT_PUSHED].includes(state)) {
      publicClassReport({ key: 'stream_push_failure', topic: 'startLive:coreAPI', content: state });
      this.emit('pushUnknown');
    }
    await this.record.update();
  }

  private takeStartBack(): void {
    void this.services.room.stopStreamMixin().catch(() => {});
    usePublicClassStore().lessonState = LessonStates.BEFORE_CLASS;
    publicClassReport({ key: 'stream_push_failure', content: '圆桌会议推流失败' });
    this.emit('notPushed');
  }

  /* Take-over */

  async takeOver(): Promise<void> {
    const { room, quorvoTim } = this.services;
    const { is_successful } = await room.isRushToBroadcast();
    if (!is_successful) throw new Error('The live can not be taken over now');
    await this.start();
    // The live is taken over by now, whether or not the others can be told.
    await quorvoTim
      .sendSysIm({ system_type: 0, system_action: 'tickTeacher', ...this.ownName() })
      .catch(() => this.emit('takeOverUntold'));
    // Until he heard of it, the other teacher laid out the picture, too.
    this.services.layouts.insist();
  }

  private ownName() {
    const { wx_nickname = '', wx_avatar = '' } = useRoomModule().roomInfo;
    return { teacherId: ownUserId(), teacherName: wx_nickname, teacherImg: wx_avatar };
  }

  private hearTakeOver(notice: LiveSystemRecords['tickTeacher']): void {
    const isUndecided = this.starting !== undefined || this.isComing;
    if (isOwn(notice.teacherId) || !isUndecided) return this.giveUp(notice);
    // Of two who begin at once the server decides: its record is read after a start that it has taken.
    this.starting?.catch(() => this.giveUp(notice));
  }

  /** Another teacher presents from now on. */
  private giveUp(notice: LiveSystemRecords['tickTeacher']): void {
    const room = useRoomModule();
    if (room.isRoundTable) return;
    room.setTeacherInfo({ main_teacher: notice.teacherName, main_user_id: notice.teacherId });
    if (isOwn(notice.teacherId)) return this.emit('gotLive');
    const live = usePublicClassStore();
    const isPresenting = useMulTeachersModule().onStage || live.inClass;
    if (live.afterClass || !isPresenting) return;
    useStatusBarModule().beenTicked = true;
    live.lessonState = LessonStates.AFTER_CLASS;
    this.services.quorvoTim.quitGroup();
    this.services.quorvoTrtc.exitRoom();
    void this.leaveRoom();
    this.emit('lostLive', notice);
  }

  /* Pause, end, leave */

  /** Ends the live for good. False: the server keeps it or says nothing, and it can only be paused. */
  endForGood(): Promise<boolean> {
    this.hasLeft = true;
    return Promise.race([this.askForEnd(), wait(LONGEST_END_MS).then(() => false)]);
  }

  private async askForEnd(): Promise<boolean> {
    const { room } = this.services;
    const { roomInfo } = useRoomModule();
    try {
      const { state } = await room.manualStopAlive(roomInfo.group_id ?? '', 'stopAlive');
      return state === STOPPED;
    } catch (error) {
      if (!isUnanswered(error)) return false;
      // Asked only once: whoever ends the live wants to leave.
      return room.getRoundTableData().then(
        ({ alive_state_num }) => alive_state_num === LessonStates.AFTER_CLASS,
        () => false,
      );
    }
  }

  /** Gives back what this teacher holds and leaves; whoever presents takes the stream along. */
  async leave(hasEnded = false): Promise<void> {
    this.hasLeft = true;
    LocalStore.clearData('isCrashPublicClass');
    if (!this.isBrokenOff) LocalStore.clearData('courseUsingConfig', 'hadStartLive');
    const bar = useStatusBarModule();
    if (!bar.singleTick) {
      const isPresenting = this.isPresenting();
      const wasPushed = useRoomModule().streamPushing;
      const isDone = Promise.all([this.release(isPresenting), this.services.quorvoTim.allSent()]);
      await Promise.race([isDone, wait(LONGEST_CLOSE_MS)]);
      if (isPresenting) await Promise.race([this.tellOthers(hasEnded, wasPushed), wait(LONGEST_GOODBYE_MS)]);
      await Promise.race([this.services.quorvoTim.logout(), wait(LONGEST_GOODBYE_MS)]);
    }
    this.services.quorvoTrtc.exitRoom();
  }

  /** Guests of a round table, and teachers who look on, never stop the live of others. */
  private isPresenting(): boolean {
    const { isRoundTable, isHost } = useRoomModule();
    if (useStatusBarModule().beenTicked) return false;
    if (isRoundTable) return isHost;
    return usePublicClassStore().inClass || useMulTeachersModule().onStage || this.starting !== undefined;
  }

  private async release(isPresenting: boolean): Promise<void> {
    const { room } = this.services;
    // Whoever has taken the live over shows something himself by now.
    const isHolding = !useStatusBarModule().beenTicked && !this.isBrokenOff;
    const requests: Promise<void>[] = [];
    if (isHolding) {
      // With the host everybody leaves the stage of a round table.
      const isForAll = useRoomModule().isRoundTable && isPresenting;
      if (isForAll) requests.push(room.deActiveUsingWhiteboard(), room.deActiveCourseware());
      else requests.push(room.endOwnPages());
    }
    if (isPresenting) requests.push(room.stopStreamMixin().then(() => {}));
    const failed = (await Promise.allSettled(requests)).find(({ status }) => status === 'rejected');
    if (failed) publicClassIpc.consoleLog((failed as PromiseRejectedResult).reason, 'warn');
    // Waited for: the window closes next, and a request that is still on its way would go with it.
    await this.leaveRoom();
  }

  private async leaveRoom(): Promise<void> {
    this.hasLeft = true;
    await this.services.room.leaveRoom().catch((error) => publicClassIpc.consoleLog(error, 'warn'));
  }

  private async tellOthers(hasEnded: boolean, wasPushed: boolean): Promise<void> {
    const { quorvoTim } = this.services;
    const pause = wasPushed ? 'pauseStreaming' : 'pauseLive';
    await Promise.allSettled([
      quorvoTim.sendStatusSyncMsg(hasEnded ? 'endLive' : pause),
      !hasEnded && quorvoTim.sendSysIm({ system_type: 0, system_action: 'pauseLive', ...this.ownName() }),
      quorvoTim.sendStatusSyncMsg('updateOnlineList'),
    ]);
  }
}
