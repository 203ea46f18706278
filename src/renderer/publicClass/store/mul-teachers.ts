import { defineStore } from 'pinia';
import { ConnectStates, ConnectTypes, RoleTypes } from '@common/live-messages';
import { StreamKinds } from '@common/live-picture';
import type { OnlineUser, TeacherApplication, WhiteboardUse } from '../records';
import { isOwn } from './identity';
import { useRoomModule } from './room';

const UNUSED_WHITEBOARD: WhiteboardUse = { active: 0, activePage: 0, activeUserName: '', activeUserId: '' };

const isStudent = ({ role_type }: OnlineUser) => role_type === RoleTypes.student;
const isCamera = ({ user_type }: OnlineUser) => user_type === StreamKinds.camera;
const isOnStage = ({ on_stage }: OnlineUser) => on_stage === 1;
const isExpected = ({ connect_type, connect_state }: OnlineUser) =>
  connect_type === ConnectTypes.invited || connect_state === ConnectStates.agreed;
const isLinked = ({ connect_state }: OnlineUser) => connect_state === ConnectStates.linked;

interface MulTeachersState {
  /** Ids of all whom the list has ever held as teachers. */
  seenTeachers: ReadonlySet<string>;
  /** User id of the whiteboard's stream. */
  boardId: string;
  onlineUsers: OnlineUser[];
  applyUsers: TeacherApplication[];
  /** The host asks this guest onto the stage. */
  invitation: { name: string; avatar: string } | undefined;
  /** Teachers have come or gone since the list was last seen. */
  moreIncome: boolean;
  /** The list has been loaded once. */
  isReadyOnlineList: boolean;
  usingWhiteboard: WhiteboardUse;
}

/** Members in the room and on stage, as the server lists them. */
export const useMulTeachersModule = defineStore('mulTeachersModule', {
  state: (): MulTeachersState => ({
    seenTeachers: new Set(),
    boardId: '',
    onlineUsers: [],
    applyUsers: [],
    invitation: undefined,
    moreIncome: false,
    isReadyOnlineList: false,
    usingWhiteboard: { ...UNUSED_WHITEBOARD },
  }),
  getters: {
    /** The teachers' own streams. */
    getOnlineUsers: (state) => state.onlineUsers.filter((user) => isCamera(user) && !isStudent(user)),
    onStage(): boolean {
      return this.getOnlineUsers.some((user) => isOwn(user.user_id) && isOnStage(user));
    },
    othersOnStage(): boolean {
      return this.getOnlineUsers.some((user) => !isOwn(user.user_id) && isOnStage(user));
    },
    /** Teachers only. */
    onStageCount(): number {
      return this.getOnlineUsers.filter(isOnStage).length;
    },
    /** Students, too. */
    getOnStageUsers: (state) =>
      state.onlineUsers
        .filter((user) => isCamera(user) && isOnStage(user))
        .sort((one, other) => one.sort - other.sort),
    getOnStageUserIds(): string[] {
      return this.getOnStageUsers.map(({ user_id }) => user_id);
    },
    getOnStageCount(): number {
      return this.getOnStageUsers.length;
    },
    /** Places on stage that are taken: students hold theirs from the invitation or the acceptance on. */
    getOnSeatCount: (state) =>
      state.onlineUsers.filter(
        (user) =>
          (isCamera(user) && isOnStage(user)) || (isStudent(user) && isExpected(user) && !isOnStage(user)),
      ).length,
    getConnectedUsers: (state) =>
      state.onlineUsers.filter(
        (user) => isCamera(user) && (isStudent(user) ? isLinked(user) : isOnStage(user)),
      ),
    hostEnter: (state) =>
      state.onlineUsers.some((user) => user.role_type === RoleTypes.host && isOnStage(user)),
    boardOnStage: (state) =>
      state.onlineUsers.some((user) => user.user_id === state.boardId && isOnStage(user)),
    getScreenSharingUser: (state) =>
      state.onlineUsers.find((user) => user.user_type === StreamKinds.screen && isOnStage(user)),
    sharingMyScreen: (state) =>
      state.onlineUsers.some(
        (user) => isOwn(user.user_id) && user.user_type === StreamKinds.screen && isOnStage(user),
      ),
    /** By the server's record this teacher shows a page. It waits for his return once he has gone. */
    isStillShowing(): (userId: string) => boolean {
      return (userId) => isOwn(userId) || this.getOnStageUserIds.includes(userId);
    },
    whiteboardActive(): boolean {
      const { active, activeUserId } = this.usingWhiteboard;
      return active === 1 && this.isStillShowing(activeUserId);
    },
    getActiveUsingWhiteboard(): WhiteboardUse {
      return this.whiteboardActive ? this.usingWhiteboard : UNUSED_WHITEBOARD;
    },
    useBoardIsMe(): boolean {
      return this.whiteboardActive && isOwn(this.usingWhiteboard.activeUserId);
    },
    /**
     * Outside a round table one teacher presents: the colleague who is live, or who prepares his live on stage. The
     * record still names one whose preview has ended.
     */
    otherPresenter(): { name: string | undefined } | undefined {
      const { isRoundTable, isMainTeacher, streamPushing, roomInfo } = useRoomModule();
      const { main_user_id = '', main_teacher } = roomInfo;
      const isNamed = !isMainTeacher && (streamPushing || this.getOnStageUserIds.includes(main_user_id));
      if (isRoundTable || !(isNamed || this.othersOnStage)) return undefined;
      return { name: isNamed ? main_teacher : undefined };
    },
    /** The viewers' picture follows this teacher's layout; while he looks on, it is up to the others. */
    mayLayOut(): boolean {
      return this.onStage || (!useRoomModule().isRoundTable && !this.othersOnStage);
    },
    /** Looks on at a round table. */
    noStageInRoundTable(): boolean {
      return !this.onStage && useRoomModule().isRoundTable;
    },
  },
  actions: {
    /** Anything but a list leaves what is there. */
    setOnlineUsers(list: unknown) {
      if (!Array.isArray(list)) return;
      this.onlineUsers = list;
      this.seenTeachers = new Set([
        ...this.seenTeachers,
        ...this.getOnlineUsers.map(({ user_id }) => user_id),
      ]);
    },
    addApplyUsers(application: TeacherApplication) {
      const isKnown = this.applyUsers.some(({ teacherId }) => teacherId === application.teacherId);
      if (!isKnown) this.applyUsers.push(application);
    },
    subApplyUsersById(id: string) {
      this.applyUsers = this.applyUsers.filter(({ teacherId }) => teacherId !== id);
    },
    setUsingWhiteboard(use?: WhiteboardUse) {
      this.usingWhiteboard = use ?? { ...UNUSED_WHITEBOARD };
    },
  },
});
