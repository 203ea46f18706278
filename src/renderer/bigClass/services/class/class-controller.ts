import { ref } from 'vue';
import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import type { CloseType } from '@common/channels';
import { bigClassIpc } from '@classroom/bridge';
import {
  ImCustomMsgKinds as Kinds,
  MEMBER_ORDERS,
  RIGHTS_FOR_ALL,
  type ClassMessages,
} from '@classroom/constants';
import { useClassGlobalModule, useOperateAuthModule, useRootStore, type OwnRecord } from '@classroom/store';
import { LessonStates } from '@foundation/constants';
import {
  carryOut,
  failureText,
  isUnanswered,
  leaveTrace,
  untilAccepted,
  untilAnswered,
} from '@foundation/http';
import { LocalStore } from '@foundation/settings';
import { latestOnly } from '@foundation/utilities/latest-only';
import { askSpread } from '../../ask-spread';
import { classCommands, type ClassTimes } from '../class-commands';
import { ownId } from '../lesson-commands';
import { RELOADED_KEY } from '../user-service';
import type { CustomMessage } from '../messages/records';
import { tellRoom } from '../messages/tell-room';
import { ClassData, logFailure, type ClassServices } from './class-data';
import { followLesson, isOfNextClass } from './follow-lesson';
import { Recording, type RecordOutcome } from './recording';

const LONGEST_REPORT_DELAY_MS = 5000;
/** The window closes after this time, even when the server hasn't answered. */
const LONGEST_FAREWELL_MS = 5000;
/** The server begins a class within this time, or somebody takes the begin back. */
const LONGEST_BEGIN_MS = 15_000;
/** A begin or an end without an answer is repeated for so long; then the user decides again. */
const LONGEST_REPEAT_MS = 60_000;
/** How often and how long apart the server is asked whether a slow extension was carried out. */
const LATE = { looks: 4, pauseMs: 3000 };
const CLASS_OVER_ACTION = 242;

type StateMessage = ClassMessages[typeof Kinds.LESSON_STATE_MSG];

export type ClassBeginStep = 'classBeginSuccess' | 'sentImFail' | 'classBeginFail' | RecordOutcome;

interface ClassEvents {
  'class-begin-callback': [step: ClassBeginStep, error?: unknown];
  'class-over-callback': [step: 'classOverSuccess' | 'classOverFail', message?: string];
  /** The member who ended the class. */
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
  /** A begin or an end is on its way; `unanswered` while the server is silent and is asked what holds. */
  readonly change = ref<'' | 'running' | 'unanswered'>('');
  /** This window closes, and a new one with fresh data of the server opens. */
  readonly isReopening = ref(false);
  private readonly recording: Recording;
  private isClickAfterClass = false;
  private readonly beginTelling = latestOnly();
  private confirming: ReturnType<typeof setTimeout> | undefined;
  private isReportPlanned = false;

  constructor(services: ClassServices) {
    super(services);
    this.recording = new Recording(services.user, () => this.emit('class-begin-callback', 'startRecordFail'));
    this.followMessages();
    this.recording.init().catch(logFailure);
    services.quorvoMsg.once('txim-init', () => {
      // A page that comes back into a running class goes on recording it.
      if (useRootStore().inClass && services.user.isStaff()) void this.startCourseRecord('resume');
    });
  }

  private followMessages(): void {
    const { quorvoMsg, quorvoTim } = this.services;
    quorvoMsg.on(`getCustomMsg-${Kinds.LESSON_STATE_MSG}`, ({ data }) => this.followState(data));
    quorvoMsg.on(`getCustomMsg-${Kinds.BEGIN_CLASS_MSG}`, ({ data }) => {
      this.endConfirming();
      // A member who entered between the two messages has missed the first.
      this.keepTimes({ actual_start_time: data.actualStartTime, stop_time: data.stopTime });
      if (!useRootStore().inClass) {
        quorvoMsg.hear({ type: Kinds.LESSON_STATE_MSG, data: { lessonState: LessonStates.IN_CLASS } });
      }
      this.emit('class-begin-callback', 'classBeginSuccess');
    });
    for (const right of RIGHTS_FOR_ALL) {
      const { kind, field } = MEMBER_ORDERS[right].forAll;
      const keep = ({ data }: CustomMessage<typeof kind>) => {
        if (!data.userInfo) this.lesson.changeLocalLessonData({ [field]: data.all ? 0 : 1 });
      };
      quorvoMsg.on(`getCustomMsg-${kind}`, keep);
      quorvoMsg.on(`sendCustomSuccess-${kind}`, keep);
    }
    quorvoMsg.on(`getCustomMsg-${Kinds.HIDE_VIDEO_AREA_MSG}`, ({ data }) =>
      this.emit('hideVideoArea', Boolean(data.state)),
    );
    quorvoTim.on('class-class-over', () => {
      this.endHere();
      this.emit('auto-stop-screen-share');
      this.recording.stop().catch(logFailure);
    });
  }

  private followState({ lessonState, userName }: StateMessage): void {
    this.endConfirming();
    // Nothing follows the end, though an older message may arrive after it.
    if (useRootStore().afterClass) return;
    if (lessonState === LessonStates.AFTER_CLASS) {
      this.endHere();
      this.recording.stopLocal();
      this.emit('classOver-tips', { userName });
    } else if (lessonState === LessonStates.IN_CLASS) {
      this.lesson.changeLessonState(lessonState);
      if (!this.isStartKnown()) this.confirmBegin();
      this.services.quorvoTrtc.rtcCloud.setAudioPlayoutVolume(100);
      // An assistant has begun without the teacher, whose client alone records here.
      if (this.services.user.isTeacherRole()) void this.startCourseRecord('resume');
    } else if (lessonState === LessonStates.BEFORE_CLASS || lessonState === LessonStates.INTERACTIVE_STAGE) {
      // The begin was refused: nobody records a class that doesn't run.
      if (this.recording.isRunning) this.recording.stopLocal();
      this.lesson.changeLessonState(lessonState);
    }
  }

  /** The teacher's connection may break before he has told the room that the class began: then the server is asked. */
  private confirmBegin(): void {
    const ask = async () => {
      const { self } = await untilAnswered(() => this.services.user.reloadEntryInfo());
      // Told meanwhile, it is newer than the answer.
      if (this.confirming === timer) followLesson(this.services, self);
    };
    const patience = LONGEST_BEGIN_MS + askSpread();
    const timer = setTimeout(() => void ask().catch(logFailure), patience);
    this.confirming = timer;
  }

  private endConfirming(): void {
    clearTimeout(this.confirming);
    this.confirming = undefined;
  }

  /** The class is over, whoever ended it. */
  private endHere(): void {
    this.autoReportLog();
    this.isClickAfterClass = true;
    this.lesson.changeLessonState(LessonStates.AFTER_CLASS);
  }

  /* Begin */

  /** Does nothing while the class begins or ends, or in class. */
  async classBegin(): Promise<void> {
    if (this.change.value || useRootStore().inClass) return;
    this.change.value = 'running';
    try {
      await this.begin();
    } catch (error) {
      this.emit('class-begin-callback', 'classBeginFail', error);
    } finally {
      this.change.value = '';
    }
  }

  private async begin(): Promise<void> {
    await classCommands.testInBeforeClass();
    const before = useRootStore().lessonState || LessonStates.BEFORE_CLASS;
    const data = { lessonState: LessonStates.IN_CLASS };
    this.beginTelling();
    if (!(await this.sendLessonParamsByIm({ type: Kinds.LESSON_STATE_MSG, data }))) {
      this.emit('class-begin-callback', 'sentImFail');
      return;
    }
    let times: ClassTimes;
    try {
      times = await this.storeState(LessonStates.IN_CLASS);
    } catch (error) {
      // The others have begun already: they are told that nothing came of it.
      void this.tellState({ lessonState: before });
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
    this.emit('class-begin-callback', 'classBeginSuccess');
    await this.services.user.getOperateAuthUserList();
  }

  /**
   * Stores a begin or an end, and rejects only when the server has really not done it. A second request changes
   * nothing more, so that a lost or late answer is asked for again.
   */
  private async storeState(state: 1 | 2): Promise<ClassTimes & Pick<OwnRecord, 'class_no'>> {
    const limit = steadyNow() + LONGEST_REPEAT_MS;
    const store = async () => {
      try {
        return await classCommands.postLessonState(state);
      } catch (error) {
        if (isUnanswered(error)) this.change.value = 'unanswered';
        throw error;
      }
    };
    try {
      return await untilAnswered(store, () => steadyNow() < limit);
    } catch (failure) {
      // Also after a refusal: an earlier request may have been carried out, and its answer lost.
      if (this.change.value !== 'unanswered') throw failure;
      const { self } = await untilAccepted(() => this.services.user.reloadEntryInfo());
      const isOver = state === LessonStates.AFTER_CLASS && isOfNextClass(self);
      if (self.lesson_state !== state && !isOver) throw failure;
      return self;
    }
  }

  /** Nobody else tells the members: without a connection until it is back, or something newer is told. */
  private async tellState(data: StateMessage): Promise<void> {
    const services = { courseManage: this, quorvoMsg: this.services.quorvoMsg };
    // A colleague may have begun the class meanwhile.
    const isHeld = async () => {
      const { self } = await this.services.user.reloadEntryInfo();
      return (self.lesson_state === LessonStates.IN_CLASS) === (data.lessonState === LessonStates.IN_CLASS);
    };
    const rules = { isWanted: this.beginTelling(), isHeld };
    await tellRoom(services, { type: Kinds.LESSON_STATE_MSG, data }, rules);
  }

  /* End */

  /** Does nothing while the class begins or ends, or after it: teacher and assistant may press at the same time. */
  async classOver({ userId = '', userName = '' } = {}): Promise<void> {
    if (this.change.value || useRootStore().afterClass) return;
    this.change.value = 'running';
    try {
      await this.end(userId, userName);
    } finally {
      this.change.value = '';
    }
  }

  private async end(userId: string, userName: string): Promise<void> {
    this.emit('auto-stop-screen-share');
    const { isRunning } = this.recording;
    let recordFailure: unknown;
    let isTold: boolean;
    await this.recording.stop().catch((error) => (recordFailure = error));
    try {
      isTold = isOfNextClass(await this.storeState(LessonStates.AFTER_CLASS));
    } catch (error) {
      this.emit('class-over-callback', 'classOverFail', failureText(error));
      // The class goes on, and so does its recording.
      if (isRunning) void this.startCourseRecord();
      return;
    }
    // The end of a class ends its recording as well, also when the request for it was lost.
    if (recordFailure && !isUnanswered(recordFailure)) {
      this.emit('class-over-callback', 'classOverFail', failureText(recordFailure));
    }
    // Members of the next class may be there already.
    if (!isTold) void this.tellState({ lessonState: LessonStates.AFTER_CLASS, userId, userName });
    this.endHere();
    this.emit('class-over-callback', 'classOverSuccess');
    this.emit('classOver-tips', { userName });
    this.services.log
      .recordAction(CLASS_OVER_ACTION, { desc: `${userName}结束了当前课节` }, { userId })
      .catch(logFailure);
  }

  /** Half an hour longer, or with 0 seconds as planned. */
  async delayClass(seconds: number): Promise<void> {
    const isRunning = () => useRootStore().inClass;
    if (seconds === 0) {
      await untilAnswered(() => classCommands.delayClass(0), isRunning);
      return;
    }
    const { stopTime: before } = this.lesson.getLessonData('stopTime');
    // Teacher and assistant are asked at the same moment, and a colleague's word may be on its way.
    if (await this.hasLaterEnd(before).catch(leaveTrace)) return;
    await carryOut<unknown>(
      () => classCommands.delayClass(seconds),
      () => this.findLaterEnd(before),
    );
    // The class is prolonged by now, whether or not its new end can be read.
    await this.readEnd().catch(logFailure);
  }

  /** Somebody may have prolonged the class, or several at the same moment. */
  async readEnd(): Promise<string> {
    const { self } = await untilAccepted(() => this.services.user.reloadEntryInfo());
    return self.stop_time;
  }

  private async hasLaterEnd(before: string): Promise<boolean> {
    const { self } = await this.services.user.reloadEntryInfo();
    return Date.parse(self.stop_time) > Date.parse(before);
  }

  private async findLaterEnd(before: string): Promise<true | undefined> {
    for (let looks = 1; ; looks += 1) {
      if (await untilAccepted(() => this.hasLaterEnd(before))) return true;
      if (looks === LATE.looks) return undefined;
      await wait(LATE.pauseMs);
    }
  }

  /** The others hear of it at once: they would see a teacher without a camera until the room is left. */
  async reopenClass(): Promise<void> {
    if (this.isReopening.value) return;
    this.isReopening.value = true;
    localStorage.setItem(RELOADED_KEY, 'true');
    const farewell = this.stopCarousel().then(() => this.services.quorvoTim.logout());
    await Promise.race([farewell, wait(LONGEST_FAREWELL_MS)]);
    // After class the room has been left already; otherwise that is told, and the window closes.
    if (useRootStore().afterClass) await this.closeBigClass('reload');
    else this.services.quorvoTrtc.exitRoom();
  }

  async closeBigClass(reason: CloseType = 'close'): Promise<void> {
    const patience = wait(LONGEST_FAREWELL_MS);
    await Promise.race([this.leaveClass(reason), patience]);
    bigClassIpc.stopShareRecord();
    bigClassIpc.closeBigClass(reason);
  }

  private async leaveClass(reason: CloseType): Promise<void> {
    if (!this.isReopening.value) await this.stopCarousel();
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
