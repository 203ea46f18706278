import { watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import type { Flag, LessonRecord, MemberRecord } from '@common/records';
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds, type ClassMessage, type ClassMessageKind } from '@classroom/constants';
import type { LessonDataService } from '@classroom/lesson';
import { useOperateAuthModule, usePersonalInfoModule, useRootStore, useToolsModule } from '@classroom/store';
import { LessonStates, PODIUM_PLACES } from '@foundation/constants';
import { untilAccepted, untilAnswered } from '@foundation/http';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { latestOnly } from '@foundation/utilities/latest-only';
import { Turns } from '@foundation/utilities/turns';
import type { ActionLogService } from '../action-log-service';
import { classCommands, type ClassTimes } from '../class-commands';
import type { GroupService } from '../group/group-service';
import { repeatToRoom, tellRoom } from '../messages/tell-room';
import type { ClassMessageService } from '../messages/class-message-service';
import type { ToolService } from '../tool-service';
import type { TrtcService } from '../trtc/trtc-service';
import type { UserService } from '../user-service';

/** Colours or addresses of pictures. */
export interface ClassBackground {
  titleBackground: string;
  videoBackground: string;
  mainBackground: string;
}

export interface ClassServices {
  user: UserService;
  quorvoMsg: ClassMessageService;
  quorvoTrtc: TrtcService;
  quorvoTim: GroupService;
  log: ActionLogService;
  tools: ToolService;
  lesson: LessonDataService;
}

/** Longer than any answer of the server takes. */
const LONGEST_WAIT_MS = 30_000;

/** NaN while one of the times is unknown. */
const secondsBetween = (from = '', to = '') => Math.floor((Date.parse(to) - Date.parse(from)) / 1000);

export function logFailure(error: unknown): void {
  bigClassIpc.consoleLog(error, 'warn');
}

/** The class's members, times and settings, as the server keeps them. */
export class ClassData<
  Events extends { [Name in keyof Events]: unknown[] },
> extends TinyEventEmitter<Events> {
  private background: ClassBackground | undefined;
  /** Milliseconds that the server's clock is ahead of this computer's. */
  private serverAhead = -Infinity;
  /** When the number of places was asked for, or told. */
  private placesFrom = -Infinity;
  private readonly beginHiding = latestOnly();
  /** How many about the videos have come. */
  private colleaguesOrders = 0;
  private readonly turns = new Turns();

  constructor(protected readonly services: ClassServices) {
    super();
    // The lesson's record tells the number of places at once. The server's own answer may fail to come, and
    // with a single place each newcomer would take the other's.
    const { platformUser } = this.lesson.getLessonData('platformUser');
    useRootStore().commit('setPlatformNum', PODIUM_PLACES[platformUser]);
    services.quorvoMsg.on(`getCustomMsg-${Kinds.HIDE_VIDEO_AREA_MSG}`, ({ userId }) => {
      if (userId) this.colleaguesOrders += 1;
    });
    watch(
      () => usePersonalInfoModule().userInfo.current_time,
      (time) => this.hearTime(time),
      { flush: 'sync', immediate: true },
    );
  }

  protected get lesson(): LessonDataService {
    return this.services.lesson;
  }

  /* Members */

  checkMicOrCameraAuth = classCommands.checkMicOrCameraAuth;
  updateCameraState = classCommands.updateCameraState;
  updateBoardState = classCommands.updateBoardState;
  updatePlatformState = classCommands.updatePlatformState;
  updatePlatformStateForOneVsOne = classCommands.updatePlatformStateForOneVsOne;
  updatePodiumList = classCommands.updatePodiumList;
  updateStudentForbidWordsState = classCommands.updateStudentForbidWordsState;
  updateMicState = classCommands.updateMicState;

  getUserList = () => this.services.user.getUserList();

  /** Several videos onto the board's grid or back; `notify` stores it. */
  async batchUpdatePodiumState(
    flag: Flag,
    users: readonly Readonly<MemberRecord>[],
    notify = false,
  ): Promise<void> {
    const userIdList = users.map(({ user_id }) => user_id);
    useOperateAuthModule().batchUpdateOnBoardStatus({ userIdList, flag });
    if (notify) await classCommands.batchUpdatePodiumState(userIdList, flag);
  }

  /** Places on the podium. */
  async getPlatformNumber(): Promise<number> {
    const askedAt = steadyNow();
    const { platform_user: code } = await this.lesson.getPlatformNumber();
    this.keepPlatformNumber(code, askedAt);
    return useRootStore().platformNum;
  }

  /** An answer can be older than what an administrator has changed since the question. */
  keepPlatformNumber(code: LessonRecord['platform_user'], from: number): void {
    if (from < this.placesFrom) return;
    this.placesFrom = from;
    useRootStore().commit('setPlatformNum', PODIUM_PLACES[code]);
  }

  /** True once it is stored and everybody was told, or once a newer order has taken its place. */
  async hideVideoArea(isHidden: boolean): Promise<boolean> {
    const isLatest = this.beginHiding();
    // The server ends with the latest of several presses.
    const isDone = await this.turns.take('videos', () => this.orderVideos(isHidden, isLatest));
    return isDone ?? true;
  }

  private async orderVideos(isHidden: boolean, isLatest: () => boolean): Promise<boolean> {
    const messageOf = (state: boolean) => ({ type: Kinds.HIDE_VIDEO_AREA_MSG, data: { state } });
    try {
      const holds = await this.storeVideos(isHidden, isLatest);
      if (!isLatest()) return true;
      const { quorvoMsg } = this.services;
      const services = { courseManage: this, quorvoMsg };
      if (await repeatToRoom(services, messageOf(holds))) return true;
      // A newer order decides.
      if (!isLatest()) return true;
      // Members who enter later read the stored state, so it must be what the room was told. A colleague's
      // order may have come since the press.
      const message = messageOf(useToolsModule().hideVideoArea);
      await this.storeVideos(message.data.state, isLatest);
      const isHeld = async () => (await this.areVideosHidden()) === message.data.state;
      void tellRoom(services, message, { isWanted: isLatest, isHeld }).then(
        (isTold) => isTold && isLatest() && quorvoMsg.hear(message),
      );
    } catch (error) {
      logFailure(error);
    }
    return !isLatest();
  }

  /** Gives what the server has then. */
  private async storeVideos(isHidden: boolean, isLatest: () => boolean): Promise<boolean> {
    const ordersBefore = this.colleaguesOrders;
    let refusal: unknown;
    try {
      await untilAnswered(() => classCommands.setVideoPlace(isHidden ? 1 : 0), isLatest);
      if (this.colleaguesOrders === ordersBefore) return isHidden;
    } catch (failure) {
      if (!isLatest()) throw failure;
      refusal = failure;
    }
    // A colleague has ordered at the same time, or an earlier try was carried out and its answer lost.
    const holds = await untilAccepted(() => this.areVideosHidden());
    if (refusal && holds !== isHidden) throw refusal;
    return holds;
  }

  private async areVideosHidden(): Promise<boolean> {
    const { self } = await this.services.user.reloadEntryInfo();
    return Boolean(self.is_hidden_video);
  }

  /** Whether this very message went out; `onSent` learns its id before anybody hears of that. */
  sendLessonParamsByIm<Kind extends ClassMessageKind>(
    message: ClassMessage<Kind>,
    onSent = (_id: string): void => {},
  ): Promise<boolean> {
    const { quorvoMsg } = this.services;
    return new Promise((resolve) => {
      const sent = quorvoMsg.sentCustomMsg(message);
      if (!sent) {
        resolve(false);
        return;
      }
      onSent(sent.id);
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

  /* Times */

  protected keepTimes({ actual_start_time, stop_time }: ClassTimes): void {
    const self = usePersonalInfoModule();
    self.commit('setClassTimes', { actual_start_time, current_time: self.userInfo.current_time ?? '' });
    // No class begins in the future.
    const ahead = Date.parse(actual_start_time) - steadyNow();
    if (ahead > this.serverAhead) this.serverAhead = ahead;
    if (stop_time) this.lesson.changeLocalLessonData({ stop_time });
  }

  /** An answer that has waited makes the server's clock look slow: then the earlier one counts. */
  private hearTime(time = ''): void {
    const ahead = Date.parse(time) - steadyNow();
    const isLate = ahead < this.serverAhead && ahead > this.serverAhead - LONGEST_WAIT_MS;
    if (!Number.isNaN(ahead) && !isLate) this.serverAhead = ahead;
  }

  /** The server has told when the class began. */
  protected isStartKnown = (): boolean =>
    !Number.isNaN(Date.parse(this.services.user.getUserInfo('actualStartTime').actualStartTime ?? ''));

  /** Seconds that the class has run by the server's clock; 0 until its start is known. */
  getRangeTime(): number {
    const { actualStartTime = '' } = this.services.user.getUserInfo('actualStartTime');
    const passed = steadyNow() + this.serverAhead - Date.parse(actualStartTime);
    return Number.isFinite(passed) ? Math.floor(passed / 1000) : 0;
  }

  /** Seconds from the real start to the planned end, NaN without either. */
  getOverTime(): number {
    const { actualStartTime } = this.services.user.getUserInfo('actualStartTime');
    return secondsBetween(actualStartTime, this.lesson.getLessonData('stopTime').stopTime);
  }
}
