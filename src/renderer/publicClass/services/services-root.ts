import { openCloud } from '@foundation/cloud';
import { untilAnswered } from '@foundation/http';
import { LocalStore, SystemInfo } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { AvPlatform } from '@platform/av-engine';
import { publicClassIpc } from '../bridge';
import type { RoomInfo } from '../records';
import {
  ownUserId,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../store';
import { LiveAvService } from './av/av-service';
import { LiveBoardService } from './board/board-service';
import { LivePresentation } from './board/presentation';
import { LiveImService } from './chat/im-service';
import { LiveModeration } from './chat/moderation';
import type { RoomOptions } from './contract';
import { LiveDefinition } from './definition/live-definition';
import { LiveEffects } from './effects/live-effects';
import { LiveErrorReports } from './reports/error-reports';
import { reportEvents } from './reports/event-reports';
import { HeatReports } from './reports/heat-reports';
import { LiveAnalytics } from './reports/live-analytics';
import { reportedStep } from './reports/reported-step';
import { LiveLayouts } from './picture/layouts';
import { roomOptionsOf } from './room-options';
import { roomService } from './room/room-service';
import { LiveRun } from './run/live-run';
import { LiveStageService } from './stage/stage-service';
import { CoursewareLibrary } from './uploads/courseware-library';
import { createUploadKeeper } from './uploads/kept-uploads';
import { LiveUploads } from './uploads/live-uploads';
import { MaterialUploads } from './uploads/material-uploads';

/** The viewers' side of this teacher's account; it may stay open. */
const VIEWING_CLIENT = 'H5';

interface RootEvents {
  /** Another client of this teacher has taken the live over; this one is out. */
  replaced: [wasLive: boolean];
}

/** Everything that the live's views can ask for. */
export class LiveServices extends TinyEventEmitter<RootEvents> {
  private readonly cloud = openCloud(publicClassIpc);
  readonly room = roomService;
  readonly quorvoTrtc: LiveAvService;
  readonly quorvoTim = new LiveImService(this.cloud, () => this.room.refreshOnlineUsers());
  readonly uploads = new LiveUploads(this.cloud);
  readonly moderation = new LiveModeration(this.quorvoTim);
  readonly quorvoErrorReport = new LiveErrorReports();
  readonly sensorsLogService = new LiveAnalytics();
  readonly heat = new HeatReports();
  readonly definition: LiveDefinition;
  readonly effects: LiveEffects;
  readonly layouts = new LiveLayouts(this);
  readonly run: LiveRun;
  readonly stage: LiveStageService;
  readonly board: LiveBoardService;
  readonly presentation: LivePresentation;
  readonly courseware: CoursewareLibrary;
  readonly materials: MaterialUploads;
  private options: RoomOptions | undefined;
  /** Asked for at once; a take-over would change it. */
  private firstInfo: Promise<RoomInfo> | undefined;
  private infoAnsweredAt = 0;
  private renewal: Promise<void> | undefined;
  private hasGivenWay = false;

  constructor(av: AvPlatform) {
    super();
    this.quorvoTrtc = new LiveAvService(av.createEngine());
    this.definition = new LiveDefinition(this);
    this.effects = new LiveEffects(this.quorvoTrtc.rtcCloud, this);
    this.run = new LiveRun(this);
    this.stage = new LiveStageService(this);
    this.board = new LiveBoardService(this.cloud, this);
    this.presentation = new LivePresentation(this);
    const keeper = createUploadKeeper();
    this.courseware = new CoursewareLibrary(this, keeper);
    this.materials = new MaterialUploads(this, keeper);
    reportEvents(this);
    this.quorvoTim.on('remove_user', ({ from_user_id, request_union_id }) => {
      const isThisClient = request_union_id === LocalStore.getData('randomId').randomId;
      if (String(from_user_id) === ownUserId() && !isThisClient) void this.giveWay(true);
    });
    // What refuses this client may want a fresh signature: the server knows its own for a day, or until it restarts.
    this.quorvoTrtc.on('enterRoomFail', () => this.renew(this.renewSignature()));
    this.quorvoTim.on('tim_sdk_not_ready', () => this.renew(this.retryInitIm()));
    // Not heard of in time, as after a break: by now the other one may show something itself.
    this.quorvoTim.on('tim_sdk_kicked_out', () => void this.giveWay(false));
  }

  /** Who and where this client is; known once the room has been entered. */
  get roomOptions(): RoomOptions {
    if (!this.options) throw new Error('The live has not been entered yet');
    return this.options;
  }

  /** Names this start of the page, and tells whether the same teacher is in the room with another client. */
  async findOtherClient(): Promise<{ isLive: boolean } | undefined> {
    LocalStore.setData({ randomId: `${Date.now()}${crypto.randomUUID().slice(-6)}` });
    this.firstInfo = this.loadRoom();
    this.firstInfo.catch(() => {});
    try {
      const { source, user_is_on_state } = await this.room.getTeacherOnlineStatus();
      const isElsewhere = source?.some((client) => client && client !== VIEWING_CLIENT);
      if (!isElsewhere) return undefined;
      this.firstInfo = undefined;
      return { isLive: Boolean(user_is_on_state) };
    } catch {
      return undefined;
    }
  }

  /** Loads the room, then enters sound and picture and the messages. Rejects when any of it can't begin. */
  async enter(): Promise<void> {
    const loading = this.firstInfo ?? this.loadRoom();
    this.firstInfo = undefined;
    const info = await loading;
    const options = roomOptionsOf(info, ownUserId());
    this.options = options;
    if (!info.room_id) {
      this.quorvoErrorReport.report({ api_url: 'random_room_id', api_code: options.roomId });
    }
    const record = { ...info, room_id: options.roomId, wy_roomid: options.roomId, user_id: options.userId };

    const room = useRoomModule();
    const teachers = useMulTeachersModule();
    teachers.boardId = `tic_record_user_${info.trtc_pc_sdk_app_id}_${options.roomId}`;
    if (SystemInfo.isMac() && publicClassIpc.askScreenAccess()) room.isHasScreenSharingPermission = false;
    this.stage.ownPicture.open();
    // Drawing the room keeps the page busy: the camera's order has to be out before.
    await new Promise((resolve) => setTimeout(resolve));
    room.setRoomInfo(record, this.infoAnsweredAt);
    room.originRoomInfo = { ...record };
    useStatusBarModule().updateMixinPosition();
    usePublicClassStore().isEnterprise = room.isEnterprise;
    LocalStore.setData({ user_name: info.wx_nickname });
    room.roomInfoReady = true;
    void this.materials.resume();
    void this.courseware.resume();

    this.quorvoErrorReport.report({ api_url: 'enter_live_room', api_code: 200 });
    this.quorvoTrtc.enterRoom(options);
    this.room.setCurrentTeacher().catch((error) => publicClassIpc.consoleLog(error, 'warn'));
    publicClassIpc.changePublicClassCloseFlag(1);
    await this.quorvoTim.initTim(options);
  }

  private async loadRoom(): Promise<RoomInfo> {
    const info = await reportedStep('room_info', this.room.getRoundTableData());
    this.infoAnsweredAt = Date.now();
    return info;
  }

  /** As soon as the server answers. */
  private renewSignature(): Promise<void> {
    const ask = async () => {
      const { trtc_pc_sign } = await this.room.getRoundTableData();
      this.roomOptions.sdkInfo.userSig = trtc_pc_sign;
    };
    this.renewal ??= untilAnswered(ask, () => this.quorvoTim.status !== 'logout').finally(
      () => (this.renewal = undefined),
    );
    return this.renewal;
  }

  private renew(task: Promise<unknown>): void {
    task.catch((error) => publicClassIpc.consoleLog(error, 'warn'));
  }

  async retryInitIm(): Promise<void> {
    await this.renewSignature();
    // It may have come back by itself.
    if (this.quorvoTim.status === 'joined' || this.quorvoTim.status === 'logout') return;
    await this.quorvoTim.reLogin(this.roomOptions.sdkInfo.userSig);
  }

  /** The other client goes on with the live; only what this one held is free again. */
  private async giveWay(isHolding: boolean): Promise<void> {
    if (this.hasGivenWay) return;
    this.hasGivenWay = true;
    useStatusBarModule().singleTick = true;
    const { inClass } = usePublicClassStore();
    void this.quorvoTim.logout();
    this.quorvoTrtc.exitRoom();
    if (isHolding) await this.room.endOwnPages().catch((error) => publicClassIpc.consoleLog(error, 'warn'));
    this.emit('replaced', inClass);
  }
}
