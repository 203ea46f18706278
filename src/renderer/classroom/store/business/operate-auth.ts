/*
 * Answers who is where in the class by turning the id lists of the class store into records from
 * the users store. The only state of its own is the list of members with an open camera. Most
 * getters are built from the small helpers on top, which read the other stores anew when called,
 * so a change there needs no copy here. The actions of members and of the podium are spread into
 * this store, which makes it the common entrance for commands that move people.
 */
import type { MemberRecord } from '@common/records';
import { ListedRoles } from '@common/roles';
import { pickValues } from '@foundation/utilities/lists';
import { sortUsersByName } from '@foundation/utilities/sort-users';
import { defineSharedStore } from '../define-shared-store';
import { mergeIds, withoutId } from '../id-lists';
import { isAssistantMember, isStudentMember } from '../members';
import { StoreModulePaths } from '../paths';
import { useClassGlobalModule } from '../shared/class-global';
import { useUsersModule } from '../shared/users';
import { memberActions } from './member-actions';
import { podiumActions } from './podium-actions';

const membersOf = (ids: readonly string[]): MemberRecord[] => pickValues(useUsersModule().users, ids);
/**
 * Presence is taken from the id list here, while everyStudentOnline goes by the is_online field of
 * the records.
 */
const membersOnline = () => membersOf(useClassGlobalModule().onlineUserIdList);
const isStudentOrAssistant = (one: MemberRecord) => one.role === ListedRoles.STUDENT_OR_ASSISTANT;
const studentsOnline = () => membersOnline().filter(isStudentMember);
const assistantsOnline = () => membersOnline().filter(isAssistantMember);
/**
 * The teachers' ids don't tell presence by themselves, so the record's is_online decides.
 */
const teachersOnline = () => membersOf(useClassGlobalModule().teacherIdsList).filter((one) => one.is_online);
/**
 * Goes by the podium's id list, not by the on_platform field. Since ids on that list are left out,
 * getNewOnlineAndOnPlatformList can put both groups together without naming anybody twice: with
 * students a, b and c online and b on the podium, it gives b, a, c.
 */
const offPodium = () => {
  const { onPlatformUserIdList: onPodium } = useClassGlobalModule();
  return membersOnline().filter((one) => isStudentOrAssistant(one) && !onPodium.includes(one.user_id));
};
const everyStudentOnline = () =>
  Object.values(useUsersModule().users).filter((one) => isStudentMember(one) && one.is_online);

/** Members by their places, as records, and all commands that move them. */
export const useOperateAuthModule = defineSharedStore(StoreModulePaths.operateAuthModule, {
  state: () => ({ cameraOpenList: [] as string[] }),
  getters: {
    // The state holds ids; readers get the records.
    getCameraOpenList: (state) => membersOf(state.cameraOpenList),
    getNewOnPlatformList: () => membersOf(useClassGlobalModule().onPlatformUserIdList),
    getTeacherList: () => membersOf(useClassGlobalModule().teacherIdsList),
    getTeacherOnlineList: teachersOnline,
    getAssistantOnlineList: assistantsOnline,
    getStudentOnlineList: studentsOnline,
    getAssistantOnlineIdsList: () => assistantsOnline().map(({ user_id }) => user_id),
    getNewOnBoard: () => {
      const { list, mode } = useClassGlobalModule().boardUserIdObj;
      return { list: membersOf(list), mode };
    },
    getNewOnlineList: membersOnline,
    /** Members who are online, those on the podium first. */
    getNewOnlineAndOnPlatformList: () => [
      ...membersOf(useClassGlobalModule().onPlatformUserIdList).filter(
        (one) => isStudentOrAssistant(one) && one.is_online,
      ),
      ...offPodium(),
    ],
    getNewOnlineAndNotOnPlatformList: offPodium,
    // Looks through all records, so members who are offline are included.
    getNewForbidList: () =>
      Object.values(useUsersModule().users)
        .filter((one) => one.is_forbid_words)
        .map(({ user_id }) => user_id),
    getAllStudentOnLineUserList: everyStudentOnline,
    getAllStudentOnLineIdList: () => everyStudentOnline().map(({ user_id }) => user_id),
    getSortedTeacherOnlineList: () => sortUsersByName(teachersOnline()),
    getSortedAssistantOnlineList: () => sortUsersByName(assistantsOnline()),
    getSortedStudentOnlineList: () => sortUsersByName(studentsOnline()),
  },
  commits: {
    ADD_CAMERA_OPEN_LIST(state, ids?: string | string[]) {
      state.cameraOpenList = mergeIds(state.cameraOpenList, ids);
    },
    REMOVE_CAMERA_OPEN_LIST(state, userId: string) {
      state.cameraOpenList = withoutId(state.cameraOpenList, userId);
    },
  },
  actions: {
    ...memberActions,
    ...podiumActions,
    // The store is looked up when the action runs, because its constant has no value yet while
    // this object is being built.
    addCameraOpenId(ids: string | string[]): void {
      useOperateAuthModule().commit('ADD_CAMERA_OPEN_LIST', ids);
    },
    removeCameraOpenId(userId: string): void {
      useOperateAuthModule().commit('REMOVE_CAMERA_OPEN_LIST', userId);
    },
  },
});
