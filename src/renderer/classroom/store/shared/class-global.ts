import type { Flag, MemberRecord } from '@common/records';
import { CarouselModes } from '@common/class-tools';
import { OnBoardMode } from '../../constants';
import { defineSharedStore, setter } from '../define-shared-store';
import { mergeIds, withoutId } from '../id-lists';
import { findMember, isAssistantMember, isStudentMember, type Members } from '../members';
import { StoreModulePaths } from '../paths';
import { useUsersModule } from './users';

export interface Carousel {
  isOpenCarousel: boolean;
  carouselMode: (typeof CarouselModes)[keyof typeof CarouselModes];
  seconds: number;
}

/** How a video stands on the board, as the server keeps it. */
export interface StoredBoardPlace {
  on_board_mode: Flag;
  /** JSON text. */
  drag_data?: string;
}
export type StoredBoardPlaces = Record<string, StoredBoardPlace>;

interface BoardPlace {
  mode: OnBoardMode;
  /** JSON text; "{}" unless the video stands freely. */
  dragData: string;
}

const NO_DRAG_DATA = '{}';

/** State of the whole class: members online, on the podium, on the board. */
export const useClassGlobalModule = defineSharedStore(StoreModulePaths.classGlobalModule, {
  state: () => ({
    liveType: 0,
    globalForbidWords: false,
    isHttp: false,
    teacher: {} as Partial<MemberRecord>,
    nextOnPlatformIdsList: [] as string[],
    carousel: { isOpenCarousel: false, carouselMode: CarouselModes.SEQUENCE, seconds: 30 } as Carousel,
    onlineUserIdList: [] as string[],
    /** In the order in which they stand on the podium. */
    onPlatformUserIdList: [] as string[],
    boardUserIdObj: { list: [] as string[], mode: OnBoardMode.free as OnBoardMode },
    onBoardDetail: {} as Record<string, BoardPlace>,
    teacherIdsList: [] as string[],
    assistantPlatformIdsList: [] as string[],
    globalMaskShow: false,
  }),
  getters: {
    getLiveType: (state) => state.liveType,
    getIsGlobalForbidWords: (state) => state.globalForbidWords,
    getIsHttp: (state) => state.isHttp,
    getTeacher: (state) => state.teacher,
    /** The teacher's record among the members. */
    getNewTeacher: (state): MemberRecord | undefined =>
      findMember(useUsersModule().users, state.teacher.user_id ?? ''),
    getIsOpenCarousel: (state) => state.carousel.isOpenCarousel,
    getCarousel: (state) => state.carousel,
    getOnlineUserIdList: (state) => state.onlineUserIdList,
    getNewOnPlatformIdsList: (state) => state.onPlatformUserIdList,
    getNewOnBoardIdsList: (state) => state.boardUserIdObj.list,
    getOnBoardDetail: (state) => state.onBoardDetail,
    getNextOnPlatformIdsList: (state) => state.nextOnPlatformIdsList,
    getAssistantPlatformIdsList: (state) => state.assistantPlatformIdsList,
    getGlobalMaskShow: (state) => state.globalMaskShow,
    getTeacherIdsList: (state) => state.teacherIdsList,
  },
  commits: {
    setLiveType: setter('liveType'),
    setTeacher(state, teacher?: MemberRecord) {
      state.teacher = teacher ?? {};
    },
    UPDATE_TEACHER(state, fields: Partial<MemberRecord>) {
      Object.assign(state.teacher, fields);
    },
    setGlobalForbidWords(state, flag: boolean | number) {
      state.globalForbidWords = Boolean(flag);
    },
    setIsHttp(state, flag: boolean | number) {
      state.isHttp = Boolean(flag);
    },
    setGlobalMaskShow(state, flag: boolean | number) {
      state.globalMaskShow = Boolean(flag);
    },
    setIsOpenCarousel(state, flag: boolean) {
      state.carousel.isOpenCarousel = flag;
    },
    SYNC_CAROUSEL_STATE: setter('carousel'),
    ADD_NEXT_ON_PLATFORM_IDS_LIST(state, ids: string | string[]) {
      state.nextOnPlatformIdsList =
        typeof ids === 'string' ? mergeIds(state.nextOnPlatformIdsList, ids) : ids;
    },
    REMOVE_NEXT_ON_PLATFORM_IDS_LIST(state, userId: string) {
      state.nextOnPlatformIdsList = withoutId(state.nextOnPlatformIdsList, userId);
    },
    ADD_ONLINE_IDS_LIST(state, ids?: string | string[]) {
      state.onlineUserIdList = mergeIds(state.onlineUserIdList, ids);
    },
    REMOVE_ONLINE_USER_ID(state, userId: string) {
      state.onlineUserIdList = withoutId(state.onlineUserIdList, userId);
    },
    ADD_TEACHER_IDS_LIST(state, ids: string | string[]) {
      if (typeof ids !== 'string') state.teacherIdsList = ids;
      else if (!state.teacherIdsList.includes(ids)) state.teacherIdsList = [ids];
    },
    REMOVE_TEACHER_ID(state, userId: string) {
      state.teacherIdsList = withoutId(state.teacherIdsList, userId);
    },
    INIT_ON_PLATFORM_LIST(state, ids: string[]) {
      if (ids.length > 0) state.onPlatformUserIdList = ids;
    },
    ADD_ON_PLATFORM_IDS_LIST(state, ids?: string | string[]) {
      state.onPlatformUserIdList = mergeIds(state.onPlatformUserIdList, ids);
    },
    UPDATE_ONE_VS_ONE_LIST(state, userId: string) {
      state.onPlatformUserIdList = [userId];
    },
    REMOVE_ON_PLATFORM_USER_ID(state, userId: string) {
      state.onPlatformUserIdList = withoutId(state.onPlatformUserIdList, userId);
      state.assistantPlatformIdsList = withoutId(state.assistantPlatformIdsList, userId);
    },
    /** Assistants stand before the students. */
    ADD_ON_PLATFORM_ASSISTANT(state, { userId, userList }: { userId: string; userList: Members }) {
      const ids = [...state.onPlatformUserIdList];
      const firstStudent = ids.findIndex((id) => {
        const member = findMember(userList, id);
        return member && isStudentMember(member);
      });
      ids.splice(Math.max(0, firstStudent), 0, userId);
      state.onPlatformUserIdList = [...new Set(ids)];
      state.assistantPlatformIdsList = mergeIds(state.assistantPlatformIdsList, userId);
    },
    INIT_ASSISTANT_ON_PLATFORM_IDS_LIST(
      state,
      { platform_user_ids: ids, userList }: { platform_user_ids: string[]; userList: Members },
    ) {
      if (ids.length === 0) return;
      state.assistantPlatformIdsList = ids.filter((id) => {
        const member = findMember(userList, id);
        return member && isAssistantMember(member);
      });
    },
    ADD_ON_BOARD_IDS_LIST(state, { list, onBoardDetail = {}, isInit = false }: BoardAddition) {
      const board = state.boardUserIdObj;
      const hadMembers = board.list.length > 0;
      let hasFreePlace = false;
      for (const [userId, place] of Object.entries(onBoardDetail)) {
        const isFree = place.on_board_mode === OnBoardMode.free;
        hasFreePlace ||= isFree;
        state.onBoardDetail[userId] = {
          mode: isFree ? OnBoardMode.free : OnBoardMode.adaptive,
          dragData: (isFree && place.drag_data) || NO_DRAG_DATA,
        };
        if (!isFree) board.mode = OnBoardMode.adaptive;
        else if (isInit || !hadMembers) board.mode = OnBoardMode.free;
      }
      board.list = mergeIds(board.list, list);
      if (isInit && board.mode === OnBoardMode.free && !hasFreePlace && hadMembers) {
        board.mode = OnBoardMode.adaptive;
      }
    },
    REMOVE_ON_BOARD_USER_ID(state, userId: string) {
      state.boardUserIdObj.list = withoutId(state.boardUserIdObj.list, userId);
      delete state.onBoardDetail[userId];
      if (state.boardUserIdObj.list.length === 0) state.boardUserIdObj.mode = OnBoardMode.free;
    },
    UPDATE_ON_BOARD_ALL_USER_ID(state, { userIdList, flag }: { userIdList: string[]; flag: Flag | boolean }) {
      state.boardUserIdObj = flag
        ? { list: userIdList, mode: OnBoardMode.adaptive }
        : { list: [], mode: OnBoardMode.free };
    },
  },
  actions: {
    updateTeacher(fields: Partial<MemberRecord>): void {
      useClassGlobalModule().commit('UPDATE_TEACHER', fields);
    },
  },
});

interface BoardAddition {
  list?: string | string[];
  onBoardDetail?: StoredBoardPlaces;
  isInit?: boolean;
}
