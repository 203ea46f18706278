import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import { openCloud } from '@foundation/cloud';
import { LessonStates } from '@foundation/constants';
import { again, leaveTrace, untilAccepted, untilAnswered } from '@foundation/http';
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
import { liveCommands } from './api';
import { LiveAvService } from './av/av-service';
import { LiveBoardService } from './board/board-service';
import { LivePresentation } from './picture/presentation';
import { LiveImService } from './chat/im-service';
import { LiveModeration } from './chat/moderation';
import type { Notices } from './contract';
import type { RoomOptions } from './room-options';
import { LiveDefinition } from './definition/live-definition';
import { LiveEffects } from './effects/live-effects';
import { LiveErrorReports } from './reports/error-reports';
import { reportEvents } from './reports/event-reports';
import { HeatReports } from './reports/heat-reports';
import { LiveAnalytics } from './reports/live-analytics';
import { reportedStep } from './reports/reported-step';
import { restoreLayout } from './picture/kept-layout';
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
/** Waits between tries to load the room; then the teacher decides. */
const LOAD_PAUSES_MS = [500, 1000, 2000];
const LONGEST_LOAD_MS = 10_000;

interface RootEvents {
  /** Another client of this teacher has taken the live over; this one is out. */
  replaced: [wasLive: boolean];
}

/** Everything that the live's views can ask for. */
export class LiveServices extends TinyEventEmitter<RootEvents> {
  private readonly cloud = openCloud(publicClassIpc);
  readonly room = roomService;
  readonly quorvoTrtc: LiveAvService;
  readonly quorvoTim = new LiveImService(
    this.cloud,
    () => this.room.refreshOnlineUsers(),
    () => this.renewSignature(),
  );
  readonly uploads = new LiveUploads(this.cloud);
  readonly moderation: LiveModeration;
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
  private renewal: Promise<string> | undefined;
  /** Before that the server takes this client's word about an end for that of a former one. */
  claimed: Promise<unknown> = Promise.resolve();

  constructor(
    av: AvPlatform,
    readonly notices: Notices,
  ) {
    super();
    this.moderation = new LiveModeration(this.quorvoTim, notices);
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
      if (String(from_user_id) === ownUserId() && !isThisClient) this.giveWay();
    });
    // A refused login may need a new signature: the server accepts one for a day, or until it restarts.
    this.quorvoTrtc.on('enterRoomFail', () => this.renew(this.renewSignature()));
    this.quorvoTim.on('tim_sdk_not_ready', () => this.renew(this.retryInitIm()));
    this.quorvoTim.on('tim_sdk_kicked_out', () => this.giveWay());
  }

  /** This client's user and its room; known once the room has been entered. */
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
      const { source, user_is_on_state } = await liveCommands.getTeacherOnlineStatus();
      const isElsewhere = source?.some((client) => client && client !== VIEWING_CLIENT);
      if (!isElsewhere) return undefined;
      this.firstInfo = undefined;
      return { isLive: Boolean(user_is_on_state) };
    } catch (error) {
      leaveTrace(error);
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
    await wait(0);
    room.setRoomInfo(record, this.infoAnsweredAt);
    room.originRoomInfo = { ...record };
    restoreLayout();
    usePublicClassStore().isEnterprise = room.isEnterprise;
    LocalStore.setData({ user_name: info.wx_nickname });
    room.roomInfoReady = true;
    void this.materials.resume();
    void this.courseware.resume();

    this.quorvoErrorReport.report({ api_url: 'enter_live_room', api_code: 200 });
    this.quorvoTrtc.enterRoom(options);
    this.claimed = this.claimRoom().catch(publicClassIpc.logFailure);
    publicClassIpc.changePublicClassCloseFlag(1);
    await this.quorvoTim.initTim(options);
  }

  /** The server heeds only the client that it knows as this teacher's: no other one pauses the live. */
  private claimRoom(): Promise<unknown> {
    const isWanted = () => !this.run.isOut;
    const claim = async () => {
      if (isWanted()) await this.room.setCurrentTeacher();
    };
    return untilAccepted(claim, isWanted);
  }

  private async loadRoom(): Promise<RoomInfo> {
    const info = await this.askForRoom();
    this.infoAnsweredAt = steadyNow();
    return info;
  }

  private async askForRoom(): Promise<RoomInfo> {
    const end = steadyNow() + LONGEST_LOAD_MS;
    const ask = () => reportedStep('room_info', liveCommands.getRoundTableData());
    return again(ask, { pauses: LOAD_PAUSES_MS, isWanted: () => steadyNow() < end });
  }

  /** As soon as the server answers. */
  renewSignature(): Promise<string> {
    const ask = async () => {
      const { trtc_pc_sign } = await liveCommands.getRoundTableData();
      this.roomOptions.sdkInfo.userSig = trtc_pc_sign;
      return trtc_pc_sign;
    };
    this.renewal ??= untilAnswered(ask, () => this.quorvoTim.status !== 'logout').finally(
      () => (this.renewal = undefined),
    );
    return this.renewal;
  }

  private renew(task: Promise<unknown>): void {
    task.catch(publicClassIpc.logFailure);
  }

  /** Tried again later, also when the server refuses the signature. */
  retryInitIm(): Promise<void> {
    return this.quorvoTim.reLogin(async () => {
      const signature = await this.renewSignature();
      // The connection may have come back by itself.
      return this.quorvoTim.status === 'joined' ? undefined : signature;
    });
  }

  /** The other client goes on with the live, and with what is shown: a late request from here would end it. */
  private giveWay(): void {
    const bar = useStatusBarModule();
    // Not `isOut`: one whose live broke off gives way, too, or its last words would end the other client's live.
    if (bar.singleTick || this.run.hasLeft) return;
    bar.singleTick = true;
    const live = usePublicClassStore();
    const { inClass } = live;
    live.lessonState = LessonStates.AFTER_CLASS;
    if (inClass) useRoomModule().goOffAir();
    this.quorvoTrtc.exitRoom();
    void this.quorvoTim.logout();
    this.emit('replaced', inClass);
  }
}
