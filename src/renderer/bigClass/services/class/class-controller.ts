import { watch } from 'vue';
import type { CloseType } from '@common/channels';
import type { Flag } from '@common/records';
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds, type ClassMessage, type ClassMessageKind } from '@classroom/constants';
import type { LessonDataService } from '@classroom/lesson';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
} from '@classroom/store';
import type { Member } from '@classroom/podium/services';
import { LessonStates, PLATFORM_SEATS } from '@foundation/constants';
import { failureText } from '@foundation/http';
import { LocalStore } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { formatDate } from '@foundation/utilities/time';
import type { ActionLogService } from '../action-log-service';
import { classCommands, type ClassTimes, type OperationObject } from '../class-commands';
import type { GroupService } from '../group/group-service';
import { ownId } from '../lesson-commands';
import type { ClassMessageService } from '../messages/class-message-service';
import type { ToolService } from '../tool-service';
import type { TrtcService } from '../trtc/trtc-service';
import type { UserService } from '../user-service';
import { Recording, type RecordOutcome } from './recording';

const LONGEST_REPORT_DELAY_MS = 5000;
const CLASS_OVER_ACTION = 242;

/** Colours or addresses of pictures. */
export interface ClassBackground {
  titleBackground: string;
  videoBackground: string;
  mainBackground: string;
}

export type ClassBeginStep = 'classBeginSuccess' | 'sentImFail' | 'classBeginFail' | RecordOutcome;

interface ClassEvents {
  'class-begin-callback': [step: ClassBeginStep, error?: unknown];
  'class-over-callback': [step: 'classOverSuccess' | 'classOverFail', message?: string];
  /** Who ended the class. */
  'classOver-tips': [{ userName?: string }];
  'auto-report-log': [];
  /** A share of this user's screen must end. */
  'auto-stop-screen-share': [];
  hideVideoArea: [isHidden: boolean];
}

interface Services {
  user: UserService;
  quorvoMsg: ClassMessageService;
  quorvoTrtc: TrtcService;
  quorvoTim: GroupService;
  log: ActionLogService;
  tools: ToolService;
  lesson: LessonDataService;
}

/** NaN while one of the times is unknown. */
const secondsBetween = (from = '', to = '') => Math.floor((Date.parse(to) - Date.parse(from)) / 1000);

/** `courseManage`: leads the class through its states, here and for everybody. */
export class ClassController extends TinyEventEmitter<ClassEvents> {
  private readonly recording: Recording;
  private background: ClassBackground | undefined;
  private actualStartTime = '';
  /** When the server told its `current_time`. */
  private timeToldAt = Date.now();
  private isClickAfterClass = false;
  private isBeginning = false;
  private isEnding = false;
  private isReportPlanned = false;

  constructor(private readonly services: Services) {
    super();
    this.recording = new Recording(services.user, () => this.emit('class-begin-callback', 'startRecordFail'));
    watch(
      () => usePersonalInfoModule().userInfo.current_time,
      () => (this.timeToldAt = Date.now()),
      { flush: 'sync' },
    );
    this.followMessages();
    void this.resumeRecording();
  }

  private get lesson(): LessonDataService {
    return this.services.lesson;
  }

  private followMessages(): void {
    const { quorvoMsg, quorvoTim, user } = this.services;
    quorvoMsg.on(`getCustomMsg-${Kinds.LESSON_STATE_MSG}`, ({ data }) => void this.followState(data));
    quorvoMsg.on(`getCustomMsg-${Kinds.BEGIN_CLASS_MSG}`, ({ data }) => {
      if (user.isTeacherRole()) return;
      this.keepTimes({ actual_start_time: data.actualStartTime, stop_time: data.stopTime });
      this.emit('class-begin-callback', 'classBeginSuccess');
    });
    quorvoMsg.on(`getCustomMsg-${Kinds.HIDE_VIDEO_AREA_MSG}`, ({ data }) =>
      this.emit('hideVideoArea', Boolean(data.state)),
    );
    quorvoTim.on('class-class-over', () => {
      this.endHere();
      this.emit('auto-stop-screen-share');
      this.recording.stop().catch(logFailure);
    });
  }

  private async followState({ lessonState, userName }: { lessonState: 0 | 1 | 2 | 3; userName?: string }) {
    if (lessonState === LessonStates.AFTER_CLASS) {
      this.endHere();
      this.recording.stopLocal();
      this.emit('classOver-tips', { userName });
    } else if (lessonState === LessonStates.IN_CLASS) {
      this.lesson.changeLessonState(lessonState);
      this.services.quorvoTrtc.rtcCloud.setAudioPlayoutVolume(100);
      await this.updateUserListAndOnPlatformList().catch(logFailure);
    } else if (lessonState === LessonStates.BEFORE_CLASS || lessonState === LessonStates.INTERACTIVE_STAGE) {
      this.lesson.changeLessonState(lessonState);
    }
  }

  /** The class is over, whoever ended it. */
  private endHere(): void {
    this.autoReportLog();
    this.isClickAfterClass = true;
    this.lesson.changeLessonState(LessonStates.AFTER_CLASS);
  }

  /** A page that comes back into a running class goes on recording it. */
  private async resumeRecording(): Promise<void> {
    await this.recording.init().catch(logFailure);
    try {
      const { self } = await this.services.user.reloadEntryInfo();
      const isRunning = self.lesson_state === LessonStates.IN_CLASS;
      if (isRunning && this.services.user.isStaff()) await this.startCourseRecord('resume');
    } catch (error) {
      logFailure(error);
    }
  }

  /* Begin */

  /** Does nothing while a begin runs, or in class. */
  async classBegin(): Promise<void> {
    if (this.isBeginning || useRootStore().inClass) return;
    this.isBeginning = true;
    try {
      await this.begin();
    } catch (error) {
      this.emit('class-begin-callback', 'classBeginFail', error);
    } finally {
      this.isBeginning = false;
    }
  }

  private async begin(): Promise<void> {
    await classCommands.testInBeforeClass();
    const isTold = await this.sendLessonParamsByIm({
      type: Kinds.LESSON_STATE_MSG,
      data: { lessonState: 1 },
    });
    if (!isTold) {
      this.emit('class-begin-callback', 'sentImFail');
      return;
    }
    let times: ClassTimes;
    const before = useRootStore().lessonState || LessonStates.BEFORE_CLASS;
    try {
      times = await classCommands.postLessonState(1);
    } catch (error) {
      // The others have begun already: they are told that nothing came of it.
      this.services.quorvoMsg.sentCustomMsg({ type: Kinds.LESSON_STATE_MSG, data: { lessonState: before } });
      throw error;
    }
    this.lesson.changeLessonState(LessonStates.IN_CLASS);
    this.keepTimes(times);
    const { actual_start_time: actualStartTime, stop_time: stopTime } = times;
    this.services.quorvoMsg.sentCustomMsg({
      type: Kinds.BEGIN_CLASS_MSG,
      data: { actualStartTime, stopTime },
    });
    void this.startCourseRecord();
    this.services.quorvoTrtc.rtcCloud.setAudioPlayoutVolume(100);
    void this.getPlatformNumber().catch(logFailure);
    // The class runs by now, so a list that can't be had is no failed begin.
    await this.updateUserListAndOnPlatformList().catch(logFailure);
    this.emit('class-begin-callback', 'classBeginSuccess');
  }

  private keepTimes({ actual_start_time, stop_time }: ClassTimes): void {
    this.actualStartTime = actual_start_time;
    if (stop_time) this.lesson.changeLocalLessonData({ stop_time });
  }

  /* End */

  /** Does nothing while an end runs, or after class: teacher and assistant may press at the same time. */
  async classOver({ userId = '', userName = '' } = {}): Promise<void> {
    if (this.isEnding || useRootStore().afterClass) return;
    this.isEnding = true;
    try {
      await this.end(userId, userName);
    } finally {
      this.isEnding = false;
    }
  }

  private async end(userId: string, userName: string): Promise<void> {
    this.emit('auto-stop-screen-share');
    const { isRunning } = this.recording;
    try {
      await this.recording.stop();
    } catch (error) {
      this.emit('class-over-callback', 'classOverFail', failureText(error));
    }
    try {
      await classCommands.postLessonState(2);
    } catch (error) {
      this.emit('class-over-callback', 'classOverFail', failureText(error));
      // The class goes on, and so does its recording.
      if (isRunning) void this.startCourseRecord();
      return;
    }
    const data = { lessonState: 2, userId, userName } as const;
    this.services.quorvoMsg.sentCustomMsg({ type: Kinds.LESSON_STATE_MSG, data });
    this.endHere();
    this.emit('class-over-callback', 'classOverSuccess');
    this.emit('classOver-tips', { userName });
    this.services.log
      .recordAction(CLASS_OVER_ACTION, { desc: `${userName}结束了当前课节` }, { userId })
      .catch(logFailure);
  }

  /** Half an hour longer, or with 0 seconds as planned. */
  async delayClass(seconds: number): Promise<void> {
    await classCommands.delayClass(seconds);
    this.moveEnd(seconds);
  }

  /** Somebody has prolonged the class. */
  moveEnd(seconds: number): void {
    const { stopTime } = this.lesson.getLessonData('stopTime');
    const end = Date.parse(stopTime ?? '') + seconds * 1000;
    if (!end) return;
    this.lesson.changeLocalLessonData({ stop_time: formatDate('yyyy-MM-dd hh:mm:ss', new Date(end)) });
  }

  async closeBigClass(reason: CloseType = 'close'): Promise<void> {
    await this.stopCarousel();
    const { lessonState } = useRootStore();
    const isRunning = lessonState === LessonStates.IN_CLASS;
    if (reason === 'reload') bigClassIpc.stopShareRecord();
    if (reason === 'close' && (isRunning || lessonState === LessonStates.INTERACTIVE_STAGE)) {
      await this.services.quorvoTim.logout();
      if (isRunning && this.mayPauseRecording()) await this.recording.stop('pause').catch(logFailure);
    }
    bigClassIpc.closeBigClass(reason);
  }

  /** An assistant who leaves doesn't interrupt the recording of a teacher who stays. */
  private mayPauseRecording(): boolean {
    const { user } = this.services;
    return user.isTeacherRole() || useOperateAuthModule().getTeacherOnlineList.length === 0;
  }

  private async stopCarousel(): Promise<void> {
    const { isOpenCarousel, carouselMode, seconds } = useClassGlobalModule().getCarousel;
    if (!isOpenCarousel || !this.services.user.isTeacherRole()) return;
    try {
      await this.services.tools.setRotationSetting({
        isStart: 0,
        eachTime: seconds,
        type: carouselMode,
        teacherId: ownId(),
      });
      const carouselData = { isOpenCarousel: 0, carouselMode, seconds } as const;
      this.services.quorvoMsg.sentCustomMsg({
        type: Kinds.CAROUSEL_MSG,
        data: { action: 'open-carousel', carouselData },
      });
    } catch (error) {
      logFailure(error);
    }
  }

  /* Recording */

  async startCourseRecord(method?: 'resume'): Promise<void> {
    const outcome = await this.recording.start(method);
    if (outcome) this.emit('class-begin-callback', outcome);
  }

  canUseShareRecord = () => this.recording.canUseShareRecord;
  needToInstallShareRecordPlugin = () => this.recording.needsPlugin();
  installShareRecordPlugin = () => this.recording.installPlugin();

  /* Members */

  checkMicOrCameraAuth = classCommands.checkMicOrCameraAuth;
  updateCameraState = classCommands.updateCameraState;
  updatePlatformState = classCommands.updatePlatformState;
  updatePlatformStateForOneVsOne = classCommands.updatePlatformStateForOneVsOne;
  updatePodiumList = classCommands.updatePodiumList;
  updateStudentForbidWordsState = classCommands.updateStudentForbidWordsState;

  async updateMicState(
    userId: string,
    isForbid: Flag,
    object: OperationObject,
    isAll: Flag = 0,
  ): Promise<void> {
    await classCommands.updateMicState(userId, isForbid, object, isAll);
    if (object === 0) bigClassIpc.closeShareRecordMic(isForbid === 1);
    if (isAll) this.lesson.changeLocalLessonData({ global_forbid_microphone: isForbid });
  }

  async updateBoardState(userId: string, isForbid: Flag, isAll: Flag = 0): Promise<void> {
    await classCommands.updateBoardState(userId, isForbid, isAll);
    if (isAll) this.lesson.changeLocalLessonData({ global_forbid_board: isForbid });
  }

  getUserList = () => this.services.user.getUserList();

  async updateUserListAndOnPlatformList(): Promise<void> {
    const list = await this.getUserList();
    useOperateAuthModule().initUserList(list);
    useClassGlobalModule().commit('INIT_ON_PLATFORM_LIST', list.platform_user_ids);
  }

  /** Several videos onto the board's grid or back; `notify` stores it. */
  async batchUpdatePodiumState(flag: Flag, users: readonly Member[], notify = false): Promise<void> {
    const userIdList = users.map(({ user_id }) => user_id);
    useOperateAuthModule().batchUpdateOnBoardStatus({ userIdList, flag });
    if (notify) await classCommands.batchUpdatePodiumState(userIdList, flag);
  }

  /** Seats on the podium. */
  async getPlatformNumber(): Promise<number> {
    const { platform_user: code } = await this.lesson.getPlatformNumber();
    const seats = PLATFORM_SEATS[code];
    useRootStore().commit('setPlatformNum', seats);
    return seats;
  }

  /** True once it is stored and everybody was told. */
  async hideVideoArea(isHidden: boolean): Promise<boolean> {
    try {
      await classCommands.setVideoPlace(isHidden ? 1 : 0);
      return await this.sendLessonParamsByIm({ type: Kinds.HIDE_VIDEO_AREA_MSG, data: { state: isHidden } });
    } catch (error) {
      logFailure(error);
      return false;
    }
  }

  /** Whether this very message went out. */
  sendLessonParamsByIm<Kind extends ClassMessageKind>(message: ClassMessage<Kind>): Promise<boolean> {
    const { quorvoMsg } = this.services;
    return new Promise((resolve) => {
      const sent = quorvoMsg.sentCustomMsg(message);
      if (!sent) {
        resolve(false);
        return;
      }
      const stops = (['sendCustomSuccess', 'sendCustomFail'] as const).map((name) =>
        quorvoMsg.on(name, (answer) => {
          if (!('id' in answer) || answer.id !== sent.id) return;
          stops.forEach((stop) => stop());
          resolve(name === 'sendCustomSuccess');
        }),
      );
    });
  }

  /* The lesson's data */

  getLessonData = ((...names: []) =>
    this.lesson.getLessonData(...names)) as LessonDataService['getLessonData'];
  getLookBackUrl = () => {
    const { lessonState, playUrl } = this.lesson.getLessonData('lessonState', 'playUrl');
    return lessonState === LessonStates.AFTER_CLASS ? playUrl : '';
  };
  isAfterClassByClick = () => this.isClickAfterClass;

  /** Seconds that the class has run; the room may have loaded for some of them. */
  getRangeTime(): number {
    const { currentTime, actualStartTime } = this.services.user.getUserInfo('currentTime', 'actualStartTime');
    const sinceTold = Math.floor((Date.now() - this.timeToldAt) / 1000);
    return secondsBetween(actualStartTime, currentTime) + sinceTold || 0;
  }

  /** Seconds from the real start to the planned end, NaN without either. */
  getOverTime(): number {
    const { actualStartTime } = this.services.user.getUserInfo('actualStartTime');
    return secondsBetween(
      this.actualStartTime || actualStartTime,
      this.lesson.getLessonData('stopTime').stopTime,
    );
  }

  getHideVideoArea = () => this.services.user.getUserInfo('isHiddenVideo').isHiddenVideo === 1;
  getBackground = () => this.background;
  setBackground = (background: ClassBackground) => void (this.background = background);

  operateTimer: LessonDataService['operateTimer'] = (...values) => this.lesson.operateTimer(...values);
  getTimer = () => this.lesson.getTimer();
  updateBoardSyncStatus: LessonDataService['updateBoardSyncStatus'] = (...values) =>
    this.lesson.updateBoardSyncStatus(...values);
  updateBoardMaxPage: LessonDataService['updateBoardMaxPage'] = (...values) =>
    this.lesson.updateBoardMaxPage(...values);
  updateBoardPage: LessonDataService['updateBoardPage'] = (...values) =>
    this.lesson.updateBoardPage(...values);
  getBoardPageInfo = () => this.lesson.getBoardPageInfo();
  updateAlterNicknameSwitchStatus: LessonDataService['updateAlterNicknameSwitchStatus'] = (status) =>
    this.lesson.updateAlterNicknameSwitchStatus(status);
  updateNickname: LessonDataService['updateNickname'] = (change) => this.lesson.updateNickname(change);
  updateBeforeClassLessonState = (seconds: number) => this.lesson.updateBeforeClassLessonState(seconds);

  /** Once a page, at a random moment: a whole class ends at the same time. */
  autoReportLog(): void {
    if (this.isReportPlanned || !useRootStore().getCanRecord) return;
    this.isReportPlanned = true;
    const { lessonId, appId } = this.lesson.getLessonData('lessonId', 'appId');
    LocalStore.setData({ autoReportData: JSON.stringify({ lessonId, appId }) });
    setTimeout(() => this.emit('auto-report-log'), Math.random() * LONGEST_REPORT_DELAY_MS);
  }
}

function logFailure(error: unknown): void {
  bigClassIpc.consoleLog(error, 'warn');
}
