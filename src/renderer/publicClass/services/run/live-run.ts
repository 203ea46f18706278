import { steadyNow } from '@common/steady-time';
import type { LiveSystemRecords } from '@common/live-messages';
import { leaveTrace } from '@foundation/http';
import { LessonStates } from '@foundation/constants';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../../bridge';
import { SETTLED_MS } from '../../constants/times';
import {
  isOwn,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../../store';
import { shopCommands } from '../api';
import type {
  AvService,
  ImService,
  LayoutService,
  PresentationService,
  RunEvents,
  RunService,
  StageService,
} from '../contract';
import type { LiveErrorReports } from '../reports/error-reports';
import type { RoomService } from '../room/room-service';
import { ownName } from '../room-options';
import { LiveLeaving } from './leaving';
import { Presenter } from './presenter';
import { LiveStart } from './start';
import { runText } from './texts';

interface Neighbours {
  room: RoomService;
  readonly claimed: Promise<unknown>;
  quorvoTim: ImService;
  quorvoTrtc: Pick<AvService, 'exitRoom' | 'on' | 'once'>;
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
  readonly layouts: Pick<LayoutService, 'begin' | 'insist'>;
  readonly presentation: Pick<PresentationService, 'beginLive'>;
  readonly stage: Pick<StageService, 'quit' | 'refresh' | 'stepOff'>;
}

/** Start, pause and end of the live, and its hand-over from one teacher to another. */
export class LiveRun extends TinyEventEmitter<RunEvents> implements RunService {
  /** He is on his way out; for whether this client still counts see `isOut`. */
  hasLeft = false;
  private starting: Promise<void> | undefined;
  /** The server has taken the start; the stream is on its way to the viewers. */
  private coming: Promise<void> | undefined;
  /** When viewers have got the stream of the latest start; 0: not yet. */
  private onAirSince = 0;
  /** Another teacher has taken the live over while this one was starting it. */
  private rival: LiveSystemRecords['tickTeacher'] | undefined;
  /** The live stopped without its teacher: what he showed waits for his return. */
  private isBrokenOff = false;
  private nextLook: ReturnType<typeof setTimeout> | undefined;
  private readonly presenter: Presenter;
  private readonly way: LiveStart;
  private readonly leaving: LiveLeaving;

  constructor(private readonly services: Neighbours) {
    super();
    this.presenter = new Presenter(services);
    this.way = new LiveStart(services, this.presenter, () => this.isOut);
    this.leaving = new LiveLeaving(services);
    this.presenter.on('onAir', (userId, isNews) => this.hearOnAir(userId, isNews));
    this.presenter.on('offAir', () => this.hearOffAir());
    services.quorvoTim.on('tickTeacher', (notice) => this.hearTakeOver(notice));
  }

  get isOut(): boolean {
    return this.hasLeft || this.isBrokenOff || useStatusBarModule().singleTick;
  }

  /* Start */

  start(): Promise<void> {
    this.starting ??= this.begin().finally(() => (this.starting = undefined));
    return this.starting;
  }

  private async begin(): Promise<void> {
    Object.assign(this, { rival: undefined, onAirSince: 0 });
    try {
      await this.way.begin();
    } catch (error) {
      if (this.rival) this.giveUp(this.rival);
      throw error;
    }
    const live = usePublicClassStore();
    const room = useRoomModule();
    live.lessonState = LessonStates.IN_CLASS;
    room.theirLive = true;
    // The stream that ran until now was the former presenter's.
    room.isStreaming = this.onAirSince > 0;
    LocalStore.setData({
      hadStartLive: { aliveId: room.roomInfo.alive_id, liveStartTime: Date.now() },
    });
    void this.presenter.tell(() => live.inClass && !this.isOut);
    this.services.presentation.beginLive();
    this.coming = this.followPush().then((isKnown) => {
      this.coming = undefined;
      if (!isKnown) void this.presenter.readAnew();
    });
  }

  /** False: the server has to be asked who presents. */
  private async followPush(): Promise<boolean> {
    const outcome = await this.way.followPush(() => usePublicClassStore().inClass);
    if (outcome === 'onAir') {
      const key = 'stream_push_success';
      publicClassReport({ key, topic: 'startLive:coreAPI', content: '推流成功' });
    }
    if (outcome === 'unknown') {
      publicClassReport({ key: 'stream_push_failure', topic: 'startLive:coreAPI' });
      this.emit('pushUnknown');
    }
    return outcome === 'onAir';
  }

  async untilOnAir(): Promise<boolean> {
    await this.starting?.catch(() => {});
    await this.coming;
    return useRoomModule().isStreaming;
  }

  private takeStartBack(): void {
    this.way.takeBack();
    usePublicClassStore().lessonState = LessonStates.BEFORE_CLASS;
    publicClassReport({ key: 'stream_push_failure', content: '圆桌会议推流失败' });
    this.emit('notPushed');
  }

  /* Whom the viewers get */

  private hearOnAir(userId: string, isNews: boolean): void {
    if (this.isOut) return;
    // The start was given up, or another client of this teacher had sent it before it gave way: nobody would present.
    const isStarting = this.starting && !this.way.isGivenUp;
    if (isOwn(userId) && isNews && !isStarting && usePublicClassStore().beforeClass)
      return this.way.takeBack();
    if (isNews) this.emit('confirmed', isOwn(userId));
    const { isRoundTable, roomInfo } = useRoomModule();
    if (isOwn(userId)) {
      this.onAirSince ||= steadyNow();
      if (!isNews && !isRoundTable) this.lookAgain();
      if (this.rival) this.keepStage();
      return;
    }
    if (isRoundTable || this.starting) return;
    const teacherName = roomInfo.main_teacher ?? '';
    if (!usePublicClassStore().inClass) return void (isNews && this.endPreview(teacherName));
    // Word of the former presenter may come late: only a take-over from this one counts during a start.
    if (!this.coming || userId === this.rival?.teacherId) {
      this.giveUp({ teacherId: userId, teacherName, teacherImg: '' });
    }
  }

  /** One teacher presents: another one who came on stage as he started leaves it again. */
  private async endPreview(by: string): Promise<void> {
    const { stage } = this.services;
    const teachers = useMulTeachersModule();
    if (!teachers.onStage || usePublicClassStore().afterClass) return;
    await stage.refresh();
    if (!teachers.onStage || this.starting || this.isOut) return;
    this.emit('lostPreview', by);
    await stage.quit().catch(publicClassIpc.logFailure);
  }

  /** A colleague who came on stage as this start began, to prepare his pages, may not know of it. */
  private keepStage(): void {
    setTimeout(() => {
      if (!usePublicClassStore().inClass || this.isOut) return;
      void this.tellTakeOver();
      this.services.layouts.insist();
    }, SETTLED_MS);
  }

  /** Somebody who has taken over during a break may not have told the server yet. */
  private lookAgain(): void {
    clearTimeout(this.nextLook);
    this.nextLook = setTimeout(() => {
      const isDoubtful = usePublicClassStore().inClass && useMulTeachersModule().othersOnStage;
      if (isDoubtful && !this.isOut) void this.presenter.readAnew();
    }, SETTLED_MS);
  }

  private hearOffAir(): void {
    const isUndecided = this.starting !== undefined || this.coming !== undefined;
    if (!usePublicClassStore().inClass || isUndecided || this.isOut) return;
    if (!this.onAirSince) return this.takeStartBack();
    // Another client of this teacher may have taken over: the messages tell, and ask again once they are back.
    if (this.services.quorvoTim.status !== 'joined') return;
    this.isBrokenOff = true;
    usePublicClassStore().lessonState = LessonStates.AFTER_CLASS;
    this.services.quorvoTrtc.exitRoom();
    void this.services.stage.stepOff();
    this.emit('stopped');
  }

  /* Take-over */

  async takeOver(): Promise<void> {
    const { layouts } = this.services;
    const right = await shopCommands.isRushToBroadcast().catch(leaveTrace);
    if (!right?.is_successful) throw new Error(runText('takeOverFailed'));
    await this.start();
    // The live is taken over by now, whether or not the others can be told.
    await this.tellTakeOver();
    // Until the other teacher heard of it, he laid out the picture, too.
    layouts.insist();
  }

  private async tellTakeOver(): Promise<void> {
    await this.services.quorvoTim
      .sendSysIm({ system_type: 0, system_action: 'tickTeacher', ...ownName() })
      .catch(() => this.emit('takeOverUntold'));
  }

  private hearTakeOver(notice: LiveSystemRecords['tickTeacher']): void {
    const { isStreaming, roomInfo } = useRoomModule();
    const isOnAir = isStreaming && roomInfo.main_user_id === notice.teacherId;
    const isUndecided = (this.starting !== undefined || this.coming !== undefined) && !isOnAir;
    // A colleague who still takes over the preview has not heard of the live's begin.
    const isLate = notice.beforeClass && steadyNow() - this.onAirSince < SETTLED_MS;
    if (isLate && !isOwn(notice.teacherId)) return this.keepStage();
    if (isOwn(notice.teacherId) || !isUndecided) return this.giveUp(notice);
    // Of two who begin at once the server decides.
    this.rival = notice;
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
    this.hasLeft = true;
    void this.leaving.leaveRoom();
    this.emit('lostLive', notice);
  }

  /* Pause, end, leave */

  endForGood(): Promise<boolean> {
    this.hasLeft = true;
    return this.leaving.endForGood();
  }

  async leave(hasEnded = false): Promise<void> {
    this.hasLeft = true;
    LocalStore.clearData('isCrashPublicClass');
    if (!this.isBrokenOff) LocalStore.clearData('courseUsingConfig');
    // Whoever comes back from a pause finds waiting viewers, and devices that have been tested.
    if (hasEnded) LocalStore.clearData('hadStartLive');
    const { singleTick, beenTicked } = useStatusBarModule();
    const isPresenting = this.isPresenting();
    usePublicClassStore().lessonState = LessonStates.AFTER_CLASS;
    // Nothing is to be told or ended where another client of this teacher goes on, or where the room has never
    // opened.
    if (singleTick || !useRoomModule().roomInfo.alive_id) return this.services.quorvoTrtc.exitRoom();
    // The teacher who has taken the live over presents something himself by now.
    const isHolding = !beenTicked && !this.isBrokenOff;
    await this.leaving.leave({ isPresenting, isHolding, hasEnded });
  }

  /** Guests of a round table, and teachers who look on, never stop the live of others. */
  private isPresenting(): boolean {
    const { isRoundTable, isHost, isStreaming } = useRoomModule();
    if (useStatusBarModule().beenTicked) return false;
    if (isRoundTable) return isHost;
    // A colleague may have begun since.
    if (this.isBrokenOff) return !isStreaming;
    return usePublicClassStore().inClass || useMulTeachersModule().onStage || this.starting !== undefined;
  }
}
