/*
 * Holds the state of the class tools, such as random choice, responder and attendance, along with
 * reward tips and the visibility of side areas. Each tool starts from a function that builds its
 * closed record, and the actions reset or start a tool by committing a record made from it. Side
 * areas are remembered as lists of lesson ids, so whether one shows depends on the current lesson.
 */
import { ToolKindConstants, type ToolKind } from '@common/class-tools';
import { defineSharedStore, setter } from '../define-shared-store';
import { StoreModulePaths } from '../paths';
import { currentLessonId, readOpenedStudentList, toggleLesson } from './opened-areas';

/**
 * A function and not a shared constant, because commits write into the record in the state; each
 * reset needs a fresh one.
 */
const closedRandomSelect = () => ({
  id: '',
  isOpen: false,
  isStart: false,
  isEnd: false,
  isUsing: false,
  /** The chosen student. */
  result: '',
  currentUserList: [] as string[],
});
const closedResponder = () => ({
  isOpen: false,
  isStart: false,
  isEnd: false,
  isRestart: false,
  isUsing: false,
  /** Seconds. */
  leftTime: 0,
  resultUserId: '',
  resultUserName: '',
  responsedCount: 0,
  canResponseCount: 0,
});
const closedAttendance = () => ({
  isOpen: false,
  isStart: false,
  isUsing: false,
  isEnd: false,
  isReenter: false,
  isAutoEnd: false,
  /* Milliseconds. */
  duration: 0,
  leftTime: 0,
  signInCount: 0,
  createUserId: '',
  /** Of the sign-in that this student has answered: he sees it no more. */
  signedKey: '',
});
const noReward = () => ({
  tipsShow: false,
  isAddAnimation: false,
  isReduceAnimation: false,
  userId: '',
  action: '' as 'add' | 'reduce' | '',
});

/**
 * Derived from the closed record, so a field added there is known to the commits too.
 */
export type RandomSelect = ReturnType<typeof closedRandomSelect>;
type Responder = ReturnType<typeof closedResponder>;
type Attendance = ReturnType<typeof closedAttendance>;

/** One field of a record and its value. */
type FieldChange<Fields> = { [Key in keyof Fields]: { key: Key; value: Fields[Key] } }[keyof Fields];
type ToolKeyChange = { key: ToolKind; value: string };

/** The interaction tools and side areas of the class window. */
export const useToolsModule = defineSharedStore(StoreModulePaths.toolsModule, {
  state: () => ({
    isShowCountdown: false,
    randomSelect: closedRandomSelect(),
    responder: closedResponder(),
    attendance: closedAttendance(),
    /** The server's keys of the running tools. */
    toolUniqueKey: {} as Partial<Record<ToolKind, string>>,
    /** The opener of each tool. */
    toolUsedKey: {} as Partial<Record<ToolKind, string>>,
    isShowRankList: false,
    reward: noReward(),
    openedDiscussionAreaList: [] as string[],
    openedStudentList: readOpenedStudentList(),
    atListShow: false,
    hideVideoArea: false,
  }),
  getters: {
    getShowCountdown: (state) => state.isShowCountdown,
    getRandomSelect: (state) => state.randomSelect,
    getResponder: (state) => state.responder,
    getAttendanceState: (state) => state.attendance,
    getShowRankList: (state) => state.isShowRankList,
    getReward: (state) => state.reward,
    // Returns a function, as the kind is known only to the caller. The result is undefined for a
    // kind that has no key yet.
    getToolUniquekey: (state) => (kind: ToolKind) => state.toolUniqueKey[kind],
    getToolUsedKey: (state) => (kind: ToolKind) => state.toolUsedKey[kind],
    getVideoUsedKey: (state) => state.toolUsedKey[ToolKindConstants.VIDEO],
    getAudioUsedKey: (state) => state.toolUsedKey[ToolKindConstants.AUDIO],
    // The area is open when the current lesson's id is in the list.
    getCommentShow: (state) => state.openedDiscussionAreaList.includes(currentLessonId()),
    getStudentListShow: (state) => state.openedStudentList.includes(currentLessonId()),
    getAtListShow: (state) => state.atListShow,
    getHideVideoArea: (state) => state.hideVideoArea,
  },
  commits: {
    setCountdownShow: setter('isShowCountdown'),
    setRankListShow: setter('isShowRankList'),
    setAtListShow: setter('atListShow'),
    hideVideoArea: setter('hideVideoArea'),
    setRandomSelect: setter('randomSelect'),
    setRandomSelectAttr(state, { key, value }: FieldChange<RandomSelect>) {
      Object.assign(state.randomSelect, { [key]: value });
    },
    setResponder(state, { key, value }: FieldChange<Responder>) {
      // Without a key nothing is changed.
      if (key) Object.assign(state.responder, { [key]: value });
    },
    updateResponder(state, fields: Partial<Responder>) {
      // Fields that are not passed keep their values.
      Object.assign(state.responder, fields);
    },
    setAttendanceState(state, fields?: Partial<Attendance>) {
      // Object.assign skips undefined, so a call without fields leaves the attendance as it was.
      Object.assign(state.attendance, fields);
    },
    setToolUniqueKey(state, { key, value }: ToolKeyChange) {
      if (key) state.toolUniqueKey[key] = value;
    },
    setToolUsedKey(state, { key, value }: ToolKeyChange) {
      if (key) state.toolUsedKey[key] = value;
    },
    setRewardTip(state, { action, userId }: { action: 'add' | 'reduce'; userId: string }) {
      const isAddAnimation = action === 'add';
      // Exactly one of the two animations runs: with "reduce", isAddAnimation is false and
      // isReduceAnimation true. The record is replaced whole, so nothing remains of an earlier
      // tip.
      state.reward = { tipsShow: true, isAddAnimation, isReduceAnimation: !isAddAnimation, action, userId };
    },
    endRewardTip(state) {
      state.reward = noReward();
    },
    toggleStudentListShow(state) {
      // Adds the current lesson or takes it out. Five lessons are kept, so opening the area in a
      // sixth drops the oldest. Only the state changes here; writing to localStorage is up to
      // saveOpenedAreas.
      state.openedStudentList = toggleLesson(state.openedStudentList);
    },
    toggleCommentShow(state) {
      state.openedDiscussionAreaList = toggleLesson(state.openedDiscussionAreaList);
    },
  },
  actions: {
    initRandomSelect(): void {
      useToolsModule().commit('setRandomSelect', closedRandomSelect());
    },
    startRandomSelect(choice?: { result: { userId: string }; userList: { userId: string }[] }): void {
      // Without a choice the present state stays, even if an earlier selection is still open.
      if (!choice) return;
      // Of the present record only the id survives, since every other field is set anew. The
      // chosen student and the candidates are reduced to their user ids.
      useToolsModule().commit('setRandomSelect', {
        ...useToolsModule().randomSelect,
        isOpen: true,
        isStart: true,
        isEnd: false,
        isUsing: true,
        result: choice.result.userId,
        currentUserList: choice.userList.map(({ userId }) => userId),
      });
    },
    initResponder({ restart = false } = {}): void {
      // The closed record names every field, so this merge is a full reset. isOpen has to follow
      // the spread, or its false would win: with restart the counts and results are cleared while
      // the responder stays open.
      useToolsModule().commit('updateResponder', { ...closedResponder(), isOpen: restart });
    },
  },
});
