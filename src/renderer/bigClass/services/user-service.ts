import { ref } from 'vue';
import { steadyNow } from '@common/steady-time';
import { bigClassIpc } from '@classroom/bridge';
import { rightsForAll } from '@classroom/constants';
import type { LessonDataService } from '@classroom/lesson';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  STORED_MS,
  useUsersModule,
  type StoredBoardPlace,
  type UserListAnswer,
} from '@classroom/store';
import { findMember, type OwnRecord } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import { listOf, numbersOf } from '@common/wire-numbers';
import {
  isOwnRoleStaff,
  isOwnRoleStudent,
  isOwnRoleTeacher,
  LessonStates,
  RoleConstants,
  TerminalNames,
} from '@foundation/constants';
import { BigClassHttp } from '@foundation/http';
import { LocalStore, SystemInfo } from '@foundation/settings';
import { ownId, postForLesson } from './lesson-commands';
import { getUserInfoByKey } from './own-record';

/** Set before the page is reloaded on purpose: the server then gives its fresh data. */
export const RELOADED_KEY = 'isReloaded';
const ASK_AGAIN_MS = 3000;
const LONGEST_PAUSE_MS = 30_000;
/** Without the members' list, until the user is told. */
const UNTOLD_FAILURES = 3;

/** Sign this user in to the real-time services. The own record goes to other members, these never do. */
interface Credentials {
  SDKAPPID: number;
  sign: string;
}

interface EntryAnswer {
  can_record?: boolean;
  /** Seconds until the planned start and end; negative once past. */
  before_time: number;
  end_time: number;
  live_type: number;
  self: OwnRecord & Credentials;
  teacher: MemberRecord;
}

interface RewardChange {
  rewardNum?: number;
  realUserId?: string;
  difference: 1 | -1;
  changeId: string;
}

export interface PerformanceLimits {
  /** Percent. */
  packetLossLimit: number;
  storageLimitation: number;
  cpuLimitation: number;
}

const readOwn = numbersOf<EntryAnswer['self']>('is_open_assistant_start');
const readPlace = numbersOf<StoredBoardPlace>('on_board_mode');

export const terminalType = (): TerminalNames =>
  SystemInfo.isMac() ? TerminalNames.mac : TerminalNames.windows;

/** The user's own account, and the members of the class. */
export class UserService {
  private credentials: Credentials | undefined;
  private questions = 0;
  private latest: { question: number; answer: EntryAnswer } | undefined;
  /** When the members' list that is shown was asked for. */
  private shownList = 0;
  /** The first list asked for from then on knows better than the last orders. */
  private finalFrom = Infinity;
  private nextList: ReturnType<typeof setTimeout> | undefined;
  /** Of the members' list, in a row. */
  private failures = 0;
  /** The server has given no members' list for a while: the class may see people who have gone, or miss others. */
  readonly isListOutdated = ref(false);

  constructor(private readonly lesson: LessonDataService) {}

  getUserInfo = getUserInfoByKey;

  /** The own record; asked of the server once a page. */
  async initUserInfo(): Promise<Readonly<Partial<OwnRecord & Credentials>>> {
    const own = usePersonalInfoModule();
    if (own.getSelfUserId) return { ...own.getUserInfo, ...this.credentials };
    const answer = await this.askEntry();
    const { SDKAPPID, sign, ...self } = readOwn(answer.self);
    this.credentials = { SDKAPPID, sign };

    const root = useRootStore();
    root.commit('setCanRecord', answer.can_record !== false);
    const { before_time: before, end_time: end } = answer;
    root.commit('setPlannedEnd', { toStart: before, toEnd: end });
    const classGlobal = useClassGlobalModule();
    classGlobal.commit('setLiveType', answer.live_type);
    own.initUserInfo(self);

    LocalStore.setData({ selfUserInfo: { user_id: self.user_id, role: self.role } });
    bigClassIpc.saveRealUserId(self.real_user_id);
    this.lesson.changeLocalLessonData(rightsForAll(self));

    const state = self.lesson_state;
    if (state === LessonStates.IN_CLASS || state === LessonStates.AFTER_CLASS) {
      this.lesson.changeLessonState(state);
    } else if (state === LessonStates.BEFORE_CLASS) this.lesson.updateBeforeClassLessonState(before);
    classGlobal.commit('setTeacher', answer.teacher);
    classGlobal.commit('setGlobalForbidWords', self.global_forbid_words);
    return { ...own.getUserInfo, ...this.credentials };
  }

  async renewSignature(): Promise<string> {
    const { sign } = (await this.getEntryInfo()).self;
    if (this.credentials) this.credentials.sign = sign;
    return sign;
  }

  private async askEntry(): Promise<EntryAnswer> {
    const isReloaded = (localStorage.getItem(RELOADED_KEY) ?? 'false') !== 'false';
    if (!isReloaded) return this.getEntryInfo();
    const answer = await this.reloadEntryInfo();
    localStorage.setItem(RELOADED_KEY, 'false');
    return answer;
  }

  getEntryInfo = () => this.askClass('base/qv.big_class.initialize');
  reloadEntryInfo = () => this.askClass('course/qv.big_class.lesson.flush');

  /** A late answer tells the past: then the one to a later question counts. */
  private async askClass(path: string): Promise<EntryAnswer> {
    const question = ++this.questions;
    const answer = await postForLesson<EntryAnswer>(path, { terminal_type: terminalType() });
    if (!this.latest || question > this.latest.question) {
      this.latest = { question, answer };
      // At once: whoever asked may still wait for other answers, and the class be prolonged meanwhile.
      const { stop_time } = answer.self;
      if (stop_time) this.lesson.changeLocalLessonData({ stop_time });
    }
    return this.latest.answer;
  }

  getLiveType(): number {
    return useClassGlobalModule().liveType;
  }

  /** The member's record once the list is there, until then what the entry told. */
  getTeacher(): Readonly<Partial<MemberRecord>> {
    const { teacher } = useClassGlobalModule();
    return findMember(useUsersModule().users, teacher.user_id ?? '') ?? teacher;
  }

  isSelf(userId: string): boolean {
    return userId === ownId();
  }

  /** Teacher or assistant. */
  isStaff(): boolean {
    return isOwnRoleStaff(usePersonalInfoModule().role);
  }

  isTeacherRole(role: number = usePersonalInfoModule().role): boolean {
    return isOwnRoleTeacher(role);
  }

  isAssistantRole(): boolean {
    return usePersonalInfoModule().role === RoleConstants.ASSISTANT;
  }

  isStudentRole(role: number = usePersonalInfoModule().role): boolean {
    return isOwnRoleStudent(role);
  }

  setIsMemberListExport(isAllowed: boolean): void {
    usePersonalInfoModule().commit('setIsMemberListExport', isAllowed);
  }

  getOnlineList() {
    const { room_id } = this.lesson.getLessonData('room_id');
    return postForLesson('user/qv.big_class.online.list', { room_id });
  }

  getOnlineListNumber() {
    return postForLesson<{ online_user_num: number; list: string[]; online_gray?: 0 | 1 }>(
      'user/qv.big_class.user.online_num',
    )
      .then(numbersOf('online_user_num'))
      .then((answer) => ({ ...answer, list: listOf(answer.list) }));
  }

  getStudentPlatformList() {
    return postForLesson('user/qv.big_class.student_platform.list');
  }

  getStudentBoardList() {
    return postForLesson('user/qv.big_class.student_board.list');
  }

  async getUserList(): Promise<UserListAnswer> {
    const list = await postForLesson<UserListAnswer>('user/qv.big_class.user.list');
    if (!list.user_data) throw new Error('The answer has no members');
    const places = Object.entries(list.on_board_detail ?? {});
    return {
      ...list,
      online_user_ids: listOf(list.online_user_ids),
      online_teacher_ids: listOf(list.online_teacher_ids),
      platform_user_ids: listOf(list.platform_user_ids),
      board_user_ids: Object.values(list.board_user_ids ?? {}),
      on_board_detail: Object.fromEntries(places.map(([userId, place]) => [userId, readPlace(place)])),
    };
  }

  /**
   * Brings the members' list of the store up to date. A failure leaves it as it was and gives false; then it
   * is asked for again until it is there. `isFinal`: the server has moved members by itself, so it knows
   * better than the last orders.
   */
  async getOperateAuthUserList(isFinal = false): Promise<boolean> {
    if (useRootStore().afterClass) return true;
    const askedAt = steadyNow();
    if (isFinal) this.finalFrom = askedAt;
    try {
      this.showUserList(await this.getUserList(), askedAt);
      this.failures = 0;
      this.isListOutdated.value = false;
      return true;
    } catch (error) {
      bigClassIpc.consoleLog(error, 'warn');
      this.failures += 1;
      this.isListOutdated.value = this.failures >= UNTOLD_FAILURES;
      this.askAgain(Math.min(LONGEST_PAUSE_MS, this.failures * ASK_AGAIN_MS));
      return false;
    }
  }

  /** Where the list contradicts what the room has just heard, a later one decides. */
  showUserList(list: UserListAnswer, askedAt: number): void {
    // A slow answer: the members stand as a later one had them.
    if (askedAt < this.shownList) return;
    this.shownList = askedAt;
    const { initUserList, initFinalUserList } = useOperateAuthModule();
    const isFinal = askedAt >= this.finalFrom;
    if (isFinal) this.finalFrom = Infinity;
    const isCertain = isFinal ? initFinalUserList(list, askedAt) : initUserList(list, askedAt);
    if (!isCertain) this.askAgain(STORED_MS);
  }

  private askAgain(delay: number): void {
    clearTimeout(this.nextList);
    this.nextList = setTimeout(() => void this.getOperateAuthUserList(), delay);
  }

  /**
   * `rewardNum` is the new total as it is known here. The server adds the difference, once for each id, and tells
   * the room what the total is.
   */
  userReward({ rewardNum = 0, realUserId = '', difference, changeId }: RewardChange) {
    return postForLesson('user/qv.big_class.user.reward', {
      real_user_id: realUserId,
      reward: rewardNum,
      difference,
      change_id: changeId,
    });
  }

  errorReport(content: string, userId = '', originType = 0) {
    const { role } = usePersonalInfoModule();
    return postForLesson<{ id?: string }>('log/qv.big_class.user.feedback_add', {
      content,
      user_id: userId,
      origin_type: originType,
      role,
    });
  }

  exportUsers() {
    const { class_id } = this.lesson.getLessonData('class_id');
    return postForLesson<{ file_url?: string }>('user/qv.big_class.user.export', { class_id, role: 0 });
  }

  getBadSituationStandard() {
    const { app_id } = this.lesson.getLessonData('app_id');
    return BigClassHttp.post<PerformanceLimits>('client/qv.big_class.get_performance_limitation', {
      type: terminalType(),
      app_id,
    });
  }
}
