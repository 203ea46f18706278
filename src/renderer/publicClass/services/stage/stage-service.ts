import { watch } from 'vue';
import { carryOut, failureText, untilAnswered } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui/toast/toast';
import { Turns } from '@foundation/utilities/turns';
import { publicClassIpc } from '../../bridge';
import type { StreamKind } from '../../constants/streams';
import {
  ownUserId,
  useMeetingListModule,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
  useTimersModule,
} from '../../store';
import type { AvService, ImService, Person, StageService } from '../contract';
import type { HeatReports } from '../reports/heat-reports';
import type { LiveAnalytics } from '../reports/live-analytics';
import type { RoomService } from '../room/room-service';
import { LiveStageDevices } from './devices';
import { OwnPicture } from './own-picture';
import { LiveStageStudents } from './students';
import { LiveStageTeachers } from './teachers';

interface Neighbours {
  room: RoomService;
  quorvoTim: ImService;
  quorvoTrtc: AvService;
  heat: HeatReports;
  sensorsLogService: Pick<LiveAnalytics, 'click'>;
}

/** `stage`: who is on stage, who comes and who goes. The server's list decides; everything else asks for it. */
export class LiveStageService implements StageService {
  readonly ownPicture: OwnPicture;
  readonly devices: LiveStageDevices;
  readonly teachers: LiveStageTeachers;
  readonly students: LiveStageStudents;
  private readonly turns = new Turns();

  constructor(private readonly services: Neighbours) {
    const refresh = () => this.refresh();
    this.ownPicture = new OwnPicture(services.quorvoTrtc);
    this.devices = new LiveStageDevices(services, refresh);
    this.teachers = new LiveStageTeachers(services, this);
    this.students = new LiveStageStudents(services, refresh);
    this.followRoom();
    this.followLinks();
    this.bringHost();
  }

  /** An order that arrives while the list is on its way has it loaded once more. */
  async refresh(): Promise<void> {
    const load = (isLatest: () => boolean) =>
      untilAnswered(() => this.services.room.refreshOnlineUsers(), isLatest);
    await this.turns.take('list', load).catch((error) => publicClassIpc.consoleLog(error, 'warn'));
  }

  async join(): Promise<void> {
    const { room } = this.services;
    const { iscameraOn, micOn } = useStatusBarModule();
    const teachers = useMulTeachersModule();
    if (teachers.onStage) return;
    await carryOut<unknown>(
      () => room.userJoinLive(iscameraOn, micOn),
      async () => {
        await room.refreshOnlineUsers();
        return teachers.onStage || undefined;
      },
    );
    this.tellOthers();
  }

  /** The server leaves it to the clients to tell each other. */
  private tellOthers(): void {
    this.services.quorvoTim.sendStatusSyncMsg('updateOnlineList').catch(() => {});
  }

  /** What this teacher shows goes with him. */
  async quit(kind: StreamKind = 'user'): Promise<void> {
    const { room, quorvoTrtc } = this.services;
    if (kind === 'user') {
      quorvoTrtc.screen.stop();
      await Promise.allSettled([this.giveBackCourseware(), this.giveBackBoard()]);
    }
    await room.quitLive(ownUserId(), kind);
    this.tellOthers();
    void this.refresh();
  }

  private async giveBackCourseware(): Promise<void> {
    if (usePublicClassStore().useCourseIsMe) await this.services.room.deActiveCourseware();
  }

  private async giveBackBoard(): Promise<void> {
    if (useMulTeachersModule().useBoardIsMe) await this.services.room.deActiveUsingWhiteboard();
  }

  inviteStudent(student: Person, mode: 1 | 2, source: 1 | '2'): Promise<void> {
    return this.students.invite(student, mode, source);
  }

  async order(userIds: string[]): Promise<void> {
    try {
      await this.services.room.updateSort(userIds);
    } catch (error) {
      toast.error(failureText(error));
    }
    await this.refresh();
  }

  private followRoom(): void {
    const { quorvoTim, quorvoTrtc } = this.services;
    const refresh = () => void this.refresh();
    const room = useRoomModule();
    const teachers = useMulTeachersModule();
    const away = useMeetingListModule();
    for (const kind of ['txIm-enter-room', 'startLive', 'pauseLive', 'endLive'] as const) {
      quorvoTim.on(kind, refresh);
    }
    const isHost = (userId: string) => userId === room.roomInfo.round_table_main_user_id;
    quorvoTrtc.on('onRemoteUserEnterRoom', (user) => {
      away.updateLeaveUsers({ user, leave: false });
      if (isHost(user)) teachers.hostOffline = false;
      refresh();
    });
    quorvoTrtc.on('onRemoteUserLeaveRoom', ({ uid }) => {
      away.updateLeaveUsers({ user: uid, leave: true });
      if (room.isHost) this.teachers.forget(uid);
      if (isHost(uid)) void this.loseHost();
      else refresh();
    });
  }

  private async loseHost(): Promise<void> {
    const teachers = useMulTeachersModule();
    const wasOnStage = teachers.onStage;
    teachers.hostOffline = true;
    await this.refresh();
    toast.warning(t(wasOnStage && !teachers.onStage ? 'l_presenterLeaveAndEnd' : 'l_presenterLeaveRemind'));
  }

  /** The clock of a link runs while the server lists its teacher on stage: a join that fails has none. */
  private followLinks(): void {
    const teachers = useMulTeachersModule();
    const timers = useTimersModule();
    const linked = () =>
      teachers.getOnlineUsers.filter(({ on_stage }) => Number(on_stage) === 1).map(({ user_id }) => user_id);
    watch(linked, (now, before) => {
      for (const id of before) if (!now.includes(id)) timers.stopLinkTimer(id);
      for (const id of now) if (!before.includes(id)) timers.startLinkTimer(id);
    });
    watch(
      () => teachers.getOnlineUsers.map(({ user_id }) => user_id),
      (listed) => timers.clearTimer([...listed, ownUserId()]),
    );
  }

  /** The host of a round table is on stage from the beginning, once his devices are chosen. */
  private bringHost(): void {
    const room = useRoomModule();
    const bar = useStatusBarModule();
    const teachers = useMulTeachersModule();
    const isReady = () =>
      room.isRoundTable && room.isHost && teachers.isReadyOnlineList && !bar.showDeviceTest;
    const stop = watch(isReady, (isNow) => {
      if (!isNow) return;
      stop();
      this.join().catch((error) => toast.error(failureText(error, t('l_failConnect'))));
    });
  }
}
