import { shallowRef } from 'vue';
import type { MemberRecord } from '@common/records';
import { bigClassIpc } from '@classroom/bridge';
import { isAboutMember } from '@classroom/constants';
import { LessonDataService, type ClassroomSkin, type GrayConfig } from '@classroom/lesson';
import { usePersonalInfoModule } from '@classroom/store';
import { openCloud } from '@foundation/cloud';
import { untilAnswered } from '@foundation/http';
import { isOwnRoleTeacher } from '@foundation/constants';
import { bigClassKpiReport } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { AvPlatform } from '@platform/av-engine';
import { AppScene } from '@platform/av-engine/constants';
import { lendBoardSound } from '@platform/recording';
import { ActionLogService } from './action-log-service';
import { receiveBoardRecords, sendBoardRecords } from './board/board-records';
import { BOARD_RATIO, BoardService } from './board/board-service';
import { ClassController } from './class/class-controller';
import type { ClassBackground } from './class/class-data';
import { CoursewareService } from './courseware/courseware-service';
import { GroupService } from './group/group-service';
import { MessageLogService } from './message-log-service';
import { ClassMessageService } from './messages/class-message-service';
import { GatewayChannel } from './messages/gateway-channel';
import { MemberLookUps } from './messages/member-look-ups';
import { createSenderCheck } from './messages/sender-check';
import { ClassAnalytics } from './reports/class-analytics';
import { LearnReport } from './reports/learn-report';
import { RobotSender } from './robot-sender';
import type { RoomOptions, TrtcVideoOptions } from './room-options';
import { ToolService } from './tool-service';
import { TrtcService } from './trtc/trtc-service';
import { UserService } from './user-service';

const DEFAULT_BACKGROUND: ClassBackground = {
  titleBackground: 'rgba(40, 42, 51, 1)',
  videoBackground: 'rgba(32, 33, 41, 1)',
  mainBackground: 'rgba(24, 25, 31, 1)',
};
const TRANSPARENT = 'rgba(225, 225, 225, 0)';

interface RootEvents {
  initOptionsError: [error: unknown];
  initOptionsCallback: [];
  initRoomCallback: [];
  boardInitFinished: [];
  boardInitError: [code: number, message: string];
}

/**
 * Everything that the classroom's views can ask for. `initOptions` loads who and what this class is,
 * `initRoom` enters it.
 */
export class ServicesRoot extends TinyEventEmitter<RootEvents> {
  private readonly cloud = openCloud(bigClassIpc);
  private readonly options: RoomOptions = {
    appScene: AppScene.TRTCAppSceneVideoCall,
    userId: '',
    roomId: '',
    role: usePersonalInfoModule().role,
    lessonId: '',
    sdkInfo: { sdkAppId: 0, userSig: '' },
    onPlatform: false,
    isHiddenVideo: false,
    _trtcVideoOptions: {},
    domId: '',
    dom: null,
  };
  private isGroupJoined = false;
  private renewal: Promise<string> | undefined;

  readonly lesson = new LessonDataService();
  readonly user = new UserService(this.lesson);
  readonly quorvoTrtc: TrtcService;
  readonly quorvoTim = new GroupService(this.cloud, () => this.renewSignature());
  readonly quorvoIm = new GatewayChannel(() => this.renewSignature());
  private readonly lookUps = new MemberLookUps(() => this.user.getOperateAuthUserList());
  readonly quorvoMsg = new ClassMessageService(
    this.quorvoTim,
    this.quorvoIm,
    createSenderCheck(this.lookUps, () => Boolean(this.lesson.getLessonData().global_forbid_microphone)),
  );
  readonly quorvoCourseWare = new CoursewareService(this.lesson, this.cloud);
  readonly learnReport = new LearnReport(this.lesson);
  readonly message = new MessageLogService(this.lesson);
  readonly log = new ActionLogService();
  readonly ToolService = new ToolService();
  readonly courseManage: ClassController;
  readonly sensorsLogService = new ClassAnalytics();
  readonly remoteControl = new RobotSender();
  /** From the first `initQuorvoBoard` on. */
  quorvoBoard: BoardService | undefined;
  /** The board's video, while this user may play it. */
  readonly boardVideo = shallowRef<HTMLVideoElement>();
  private endBoardSound = () => {};

  /** Messages come and go, or the messaging service has told that it can't enter. */
  private readonly imInitPromise = new Promise<void>((resolve) => {
    this.quorvoMsg.once('txim-init', () => resolve());
    this.quorvoMsg.once('gateway-alone', () => resolve());
  });

  constructor(private readonly av: AvPlatform) {
    super();
    this.quorvoTrtc = new TrtcService(av.createEngine());
    const { user, quorvoMsg, quorvoTrtc, quorvoTim, log, lesson, ToolService: tools } = this;
    this.courseManage = new ClassController({ user, quorvoMsg, quorvoTrtc, quorvoTim, log, lesson, tools });
    quorvoTrtc.on('trtc-init', () => {
      bigClassKpiReport({ api_msg: 'trtc-init' }, { kpi_key: 'imInit' });
      quorvoMsg.enterRoom(this.options);
    });
    quorvoTrtc.on('entry-refused', () => void this.renewSignature().catch(bigClassIpc.logFailure));
    quorvoTim.on('boardGroupJoined', () => {
      this.isGroupJoined = true;
      this.quorvoBoard?.update();
    });
    quorvoTim.on('user-leave-room', ({ userId }) => this.quorvoBoard?.board.memberLeft(userId));
    quorvoMsg.on('contested', (kind, isForAll) => {
      if (isAboutMember(kind)) void (isForAll ? this.lookUps.inClass() : this.lookUps.soon());
    });
    receiveBoardRecords(this, this.lookUps);
  }

  /** All services share the one that signs this user in; they accept it for a day. */
  private renewSignature(): Promise<string> {
    this.renewal ??= untilAnswered(() => this.user.renewSignature())
      .then((signature) => (this.options.sdkInfo.userSig = signature))
      .finally(() => (this.renewal = undefined));
    return this.renewal;
  }

  async initOptions(): Promise<void> {
    // None of these needs the others, and the devices take as long to be listed as the server to answer.
    this.cloud.loadForClass().catch(bigClassIpc.logFailure);
    const devices = this.av.prepare().catch(bigClassIpc.logFailure);
    const config = this.lesson.getGrayConfig();
    const skin = this.lesson.getCourseBackground().catch(() => undefined);
    let own: Readonly<Partial<MemberRecord & { SDKAPPID: number; sign: string }>>;
    try {
      own = await this.user.initUserInfo();
      if (!own.user_id) throw new Error('The server does not know who this user is in the class');
    } catch (error) {
      this.log.recordError(error).catch(() => {});
      this.emit('initOptionsError', error);
      return;
    }
    const members = this.user.getOperateAuthUserList();
    this.applyConfig(await config);
    this.courseManage.setBackground(backgroundOf(await skin));

    const { role } = usePersonalInfoModule();
    const { roomId, lessonId } = this.lesson.getLessonData('roomId', 'lessonId');
    Object.assign(this.options, {
      role,
      userId: own.user_id,
      roomId: String(roomId),
      lessonId,
      appScene: this.user.getLiveType(),
      onPlatform: isOwnRoleTeacher(role) || Boolean(own.on_platform),
      sdkInfo: { sdkAppId: own.SDKAPPID, userSig: own.sign },
    } satisfies Partial<Record<keyof RoomOptions, unknown>>);
    void this.learnReport.init();
    await Promise.all([members, devices]);
    bigClassIpc.changeBigClassCloseFlag(1);
    this.emit('initOptionsCallback');
  }

  private applyConfig(config: GrayConfig | null): void {
    const video: TrtcVideoOptions = { ...config?.video_resolution?.teacher_video };
    if (config?.bclass_trtc_render_mode) video.renderMode = 2;
    if (config?.enable_double_stream) video.enableDoubleStream = true;
    if (config?.audio_3A_conf) video.audio3AConf = config.audio_3A_conf;
    this.options._trtcVideoOptions = video;
    this.options.isHiddenVideo = Boolean(config?.is_hidden_video?.state);
    this.user.setIsMemberListExport(Boolean(config?.is_member_list_export?.state));
  }

  /** Resolves when the messaging service has entered, or has told that it can't. */
  initRoom(): Promise<void> {
    const { sdkInfo, dom: _dom, ...options } = this.options;
    const report_content = JSON.stringify({ ...options, sdkInfo: { sdkAppId: sdkInfo.sdkAppId } });
    bigClassKpiReport({ api_msg: '需要enterRoom', report_content }, { kpi_key: 'imInit' });
    this.quorvoTrtc.enterRoom(this.options);
    this.emit('initRoomCallback');
    return this.imInitPromise;
  }

  /** A second call takes the place of the first board. */
  async initQuorvoBoard(domId: string, dom: HTMLElement): Promise<void> {
    Object.assign(this.options, { domId, dom });
    const { roomId, userId, sdkInfo } = this.options;
    const board = await this.cloud.createBoard({
      id: domId,
      classId: roomId,
      userId,
      ...sdkInfo,
      renewSign: () => this.renewSignature(),
      styleConfig: { globalBackgroundColor: TRANSPARENT, config: { ratio: BOARD_RATIO } },
      onVideoControl: (video) => (this.boardVideo.value = video),
    });
    const service = new BoardService(board, this.options);
    this.endBoardSound();
    this.endBoardSound = lendBoardSound(board.players);
    this.quorvoBoard = service;
    if (this.isGroupJoined) service.update();
    sendBoardRecords(service, this.quorvoTim);
    service.on('initFinished', () => this.emit('boardInitFinished'));
    service.on('initBoardError', (code, message) => this.emit('boardInitError', code, message));
  }

  getOnlineList = () => this.user.getOnlineList();
  getHiddenVideoGray = () => this.options.isHiddenVideo;
}

const backgroundOf = (skin?: ClassroomSkin): ClassBackground => ({
  titleBackground: skin?.title_bg || DEFAULT_BACKGROUND.titleBackground,
  videoBackground: skin?.video_bg || DEFAULT_BACKGROUND.videoBackground,
  mainBackground: skin?.main_bg || DEFAULT_BACKGROUND.mainBackground,
});
