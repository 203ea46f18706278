import type { CloseType } from '@common/channels';
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds, type ClassMessages } from '@classroom/constants';
import { useClassGlobalModule, useOperateAuthModule, useRootStore } from '@classroom/store';
import { LessonStates } from '@foundation/constants';
import { failureText } from '@foundation/http';
import { LocalStore } from '@foundation/settings';
import { classCommands, type ClassTimes } from '../class-commands';
import { ownId } from '../lesson-commands';
import { ClassData, logFailure, type ClassServices } from './class-data';
import { followLesson } from './follow-lesson';
import { Recording, type RecordOutcome } from './recording';

const LONGEST_REPORT_DELAY_MS = 5000;
/** The window closes then, though a lost server has answered nothing. */
const LONGEST_FAREWELL_MS = 5000;
const TELL_AGAIN_MS = 3000;
const CLASS_OVER_ACTION = 242;

export type ClassBeginStep = 'classBeginSuccess' | 'sentImFail' | 'classBeginFail' | RecordOutcome;

interface ClassEvents {
  'class-begin-callback': [step: ClassBeginStep, error?: unknown];
  'class-over-callback': [step: 'classOverSuccess' | 'classOverFail', message?: string];
  /** Who ended the class. */
  'classOver-tips': [{ userName?: string }];
  'auto-report-log': [];
  /** An administrator has moved the class. */
  'schedule-changed': [];
  /** A share of this user's screen must end. */
  'auto-stop-screen-share': [];
  hideVideoArea: [isHidden: boolean];
}

/** `courseManage`: leads the class through its states, here and for everybody. */
export class ClassController extends ClassData<ClassEvents> {
  private readonly recording: Recording;
  private isClickAfterClass = false;
  private isBeginning = false;
  private isEnding = false;
  private isReportPlanned = false;

  constructor(services: ClassServices) {
    super(services);
    this.recording = new Recording(services.user, () => this.emit('class-begin-callback', 'startRecordFail'));
    this.followMessages();
    this.recording.init().catch(logFailure);
    services.quorvoMsg.once('txim-init', () => void this.followEntry());
  }

  private followMessages(): void {
    const { quorvoMsg, quorvoTim, user } = this.services;
    quorvoMsg.on(`getCustomMsg-${Kinds.LESSON_STATE_MSG}`, ({ data }) => void this.followState(data));
    quorvoMsg.on(`getCustomMsg-${Kinds.BEGIN_CLASS_MSG}`, ({ data }) => {
      if (user.isTeacherRole()) return;
      // Whoever entered between the two messages has missed the first.
      if (!useRootStore().inClass) void this.followState({ lessonState: LessonStates.IN_CLASS });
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
      // An assistant has begun without the teacher, whose client alone records here.
      if (this.services.user.isTeacherRole()) void this.startCourseRecord('resume');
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

  private async followEntry(): Promise<void> {
    const { user } = this.services;
    // A page that comes back into a running class goes on recording it.
    if (useRootStore().inClass && user.isStaff()) void this.startCourseRecord('resume');
    try {
      // A begin between the entry's answer and the first message would be missed.
      followLesson(this.services, (await user.reloadEntryInfo()).self);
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
    void this.tellEnd({ lessonState: 2, userId, userName });
    this.endHere();
    this.emit('class-over-callback', 'classOverSuccess');
    this.emit('classOver-tips', { userName });
    this.services.log
      .recordAction(CLASS_OVER_ACTION, { desc: `${userName}结束了当前课节` }, { userId })
      .catch(logFailure);
  }

  /** Nobody else tells the members: without a connection until it is back. */
  private async tellEnd(data: ClassMessages[typeof Kinds.LESSON_STATE_MSG]): Promise<void> {
    const isTold = await this.sendLessonParamsByIm({ type: Kinds.LESSON_STATE_MSG, data });
    if (!isTold) setTimeout(() => void this.tellEnd(data), TELL_AGAIN_MS);
  }

  /** Half an hour longer, or with 0 seconds as planned. */
  async delayClass(seconds: number): Promise<void> {
    await classCommands.delayClass(seconds);
    this.moveEnd(seconds);
  }

  async closeBigClass(reason: CloseType = 'close'): Promise<void> {
    const patience = new Promise((done) => setTimeout(done, LONGEST_FAREWELL_MS));
    await Promise.race([this.leaveClass(reason), patience]);
    bigClassIpc.stopShareRecord();
    bigClassIpc.closeBigClass(reason);
  }

  private async leaveClass(reason: CloseType): Promise<void> {
    await this.stopCarousel();
    const { lessonState } = useRootStore();
    const isRunning = lessonState === LessonStates.IN_CLASS;
    if (reason !== 'close' || !(isRunning || lessonState === LessonStates.INTERACTIVE_STAGE)) return;
    await this.services.quorvoTim.logout();
    if (isRunning && this.mayPauseRecording()) await this.recording.stop('pause').catch(logFailure);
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

  isAfterClassByClick = () => this.isClickAfterClass;

  /** Once a page, at a random moment: a whole class ends at the same time. */
  autoReportLog(): void {
    if (this.isReportPlanned || !useRootStore().getCanRecord) return;
    this.isReportPlanned = true;
    const { lessonId, appId } = this.lesson.getLessonData('lessonId', 'appId');
    LocalStore.setData({ autoReportData: JSON.stringify({ lessonId, appId }) });
    setTimeout(() => this.emit('auto-report-log'), Math.random() * LONGEST_REPORT_DELAY_MS);
  }
}
