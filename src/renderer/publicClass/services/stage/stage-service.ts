import { until } from '@vueuse/core';
import { watch } from 'vue';
import { carryOut, insist, leaveTrace, untilAnswered } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { limitRate } from '@foundation/utilities/rate-limits';
import { Turns } from '@foundation/utilities/turns';
import { publicClassIpc } from '../../bridge';
import { CROWD_PAUSE_MS, SETTLED_MS } from '../../constants/times';
import {
  ownUserId,
  useMeetingListModule,
  useMulTeachersModule,
  useRoomModule,
  useStatusBarModule,
} from '../../store';
import { liveCommands } from '../api';
import type {
  AvService,
  ImService,
  Notices,
  Person,
  PresentationService,
  RunService,
  StageEvents,
  StageService,
} from '../contract';
import type { LiveErrorReports } from '../reports/error-reports';
import type { HeatReports } from '../reports/heat-reports';
import type { LiveAnalytics } from '../reports/live-analytics';
import type { RoomService } from '../room/room-service';
import { TeacherTalk } from './between-teachers';
import { LiveStageDevices } from './devices';
import { LiveStageGuest } from './guest';
import { LiveStageHost } from './host';
import { OwnPicture } from './own-picture';
import { followTeachers } from './round-table';
import { LiveStageStudents } from './students';

interface Neighbours {
  room: RoomService;
  quorvoTim: ImService;
  quorvoTrtc: AvService;
  heat: HeatReports;
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
  sensorsLogService: Pick<LiveAnalytics, 'click'>;
  notices: Notices;
  readonly run: Pick<RunService, 'isOut'>;
  readonly presentation: Pick<PresentationService, 'endAbandoned'>;
}

/** `stage`: who is on stage, who comes and who goes. The server's list decides; everything else asks for it. */
export class LiveStageService extends TinyEventEmitter<StageEvents> implements StageService {
  readonly ownPicture: OwnPicture;
  readonly devices: LiveStageDevices;
  readonly host: LiveStageHost;
  readonly guest: LiveStageGuest;
  readonly students: LiveStageStudents;
  private readonly turns = new Turns();
  private newestList: Promise<void> | undefined;
  /** Whether this teacher has been brought on stage, and neither left it himself nor was taken off by the host. */
  private belongsOnStage = false;

  constructor(private readonly services: Neighbours) {
    super();
    const { notices } = services;
    const refresh = () => this.refresh();
    const talk = new TeacherTalk(services.quorvoTim, refresh, this);
    this.ownPicture = new OwnPicture(services.quorvoTrtc);
    this.devices = new LiveStageDevices(services, refresh, this);
    this.host = new LiveStageHost(services, talk, this);
    this.guest = new LiveStageGuest(services.heat, talk, this, notices, this);
    this.students = new LiveStageStudents(services, refresh, this);
    this.followRoom();
    followTeachers(this, services.quorvoTim);
    watch(
      () => useMulTeachersModule().onStage,
      (isThere) => (this.belongsOnStage ||= isThere),
    );
  }

  /**
   * An order that arrives while the list is on its way has it loaded once more. Whoever has no answer by then waits for
   * that one.
   */
  refresh(): Promise<void> {
    const load = (isLatest: () => boolean) =>
      untilAnswered(() => this.services.room.refreshOnlineUsers(), isLatest).then(() => true);
    const own: Promise<void> = this.turns
      .take('list', load)
      .catch(publicClassIpc.logFailure)
      .then((isLoaded) => (isLoaded || this.newestList === own ? undefined : this.newestList));
    this.newestList = own;
    return own;
  }

  async join(): Promise<void> {
    const { room, run } = this.services;
    const { iscameraOn, micOn } = useStatusBarModule();
    if (useMulTeachersModule().onStage || run.isOut) return;
    await room.userJoinLive(iscameraOn, micOn);
    // The live may have ended while this was on its way.
    if (run.isOut) return this.stepOff();
    this.tellOthers();
  }

  /** The server leaves it to the clients to tell each other. */
  tellOthers(): void {
    this.services.quorvoTim.sendStatusSyncMsg('updateOnlineList').catch(leaveTrace);
  }

  async quit(): Promise<void> {
    await this.giveBack();
    await this.services.room.quitLive(ownUserId());
    this.belongsOnStage = false;
    this.tellOthers();
    void this.refresh();
  }

  async stepOff(): Promise<void> {
    const { room } = this.services;
    this.belongsOnStage = false;
    const leave = async () => {
      await room.refreshOnlineUsers();
      // Not `isOut`: it is only another client of this teacher that keeps the place.
      const isOnStage = useMulTeachersModule().onStage && !useStatusBarModule().singleTick;
      if (isOnStage) await room.quitLive(ownUserId());
    };
    await insist(leave).catch(publicClassIpc.logFailure);
    this.tellOthers();
  }

  lose(): void {
    this.belongsOnStage = false;
    void this.giveBack().then(() => this.refresh());
  }

  async comeBack(): Promise<void> {
    const { onStage, othersOnStage } = useMulTeachersModule();
    const { isRoundTable, isHost } = useRoomModule();
    if (!this.belongsOnStage || onStage) return;
    this.belongsOnStage = false;
    if (isRoundTable && !isHost) await this.guest.askBack();
    // Elsewhere one teacher presents: a colleague who has taken over meanwhile keeps the stage.
    else if (isRoundTable || !othersOnStage) await this.join();
  }

  /** Ends the share and the pages that this teacher presents. */
  private async giveBack(): Promise<void> {
    const { room, quorvoTrtc } = this.services;
    quorvoTrtc.screen.stop();
    await room.endOwnPages().catch(publicClassIpc.logFailure);
  }

  inviteStudent(student: Person, mode: 1 | 2, source: 1 | '2'): Promise<void> {
    return this.students.invite(student, mode, source);
  }

  async order(userIds: string[]): Promise<void> {
    /** Members may have come or gone meanwhile. */
    const isDone = async () => {
      await this.services.room.refreshOnlineUsers();
      const now = useMulTeachersModule().getOnStageUserIds;
      const [found, wanted] = [
        now.filter((id) => userIds.includes(id)),
        userIds.filter((id) => now.includes(id)),
      ];
      return found.join() === wanted.join() || undefined;
    };
    try {
      await carryOut<unknown>(() => liveCommands.updateSort(userIds), isDone);
      publicClassReport({ content: '修改摄像头排序' });
    } catch (error) {
      this.emit('failed', 'sort', error);
    }
    await this.refresh();
  }

  private followRoom(): void {
    const { quorvoTim, quorvoTrtc } = this.services;
    const refresh = () => void this.refresh();
    const refreshForCrowd = limitRate(refresh, CROWD_PAUSE_MS);
    const room = useRoomModule();
    const away = useMeetingListModule();
    const isListed = (userId: string) =>
      useMulTeachersModule().onlineUsers.some(({ user_id }) => user_id === userId);
    for (const kind of ['txIm-enter-room', 'startLive', 'pauseLive', 'endLive'] as const) {
      quorvoTim.on(kind, refresh);
    }
    quorvoTrtc.on('onRemoteUserEnterRoom', (user) => {
      away.updateLeaveUsers({ user, leave: false });
      refreshForCrowd();
    });
    quorvoTrtc.on('onRemoteUserLeaveRoom', ({ uid }) => {
      if (room.isRoundTable && !room.isHost) {
        publicClassReport({ typeName: 'remote_user_leave_room', content: '讲师trtc退房' });
      }
      // A member who has left regularly may be off the list by now.
      const isHost = uid === room.roomInfo.round_table_main_user_id;
      if (!isHost && !isListed(uid)) return refreshForCrowd();
      away.updateLeaveUsers({ user: uid, leave: true });
      if (room.isHost) this.host.forget(uid);
      if (isHost) void this.loseHost();
      else refresh();
    });
  }

  /** A guest may keep his place until the host is back, but shows nothing any more. */
  private async loseHost(): Promise<void> {
    const wasOnStage = this.belongsOnStage;
    const teachers = useMulTeachersModule();
    this.guest.endQuestions();
    this.services.quorvoTrtc.screen.stop(false);
    await this.refresh();
    // A host who leaves regularly is gone from the picture before his client has told the server.
    if (wasOnStage) await until(() => teachers.onStage).toBe(false, { timeout: SETTLED_MS });
    const isOff = wasOnStage && !teachers.onStage;
    if (isOff) this.belongsOnStage = false;
    this.emit('ownStep', isOff ? 'endedWithHost' : 'hostLeft');
  }
}
