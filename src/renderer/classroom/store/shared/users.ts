import type { MemberRecord } from '@common/records';
import { isOwnRoleStudent } from '@common/roles';
import { pickValues } from '@foundation/utilities/lists';
import { defineSharedStore, setter } from '../define-shared-store';
import { applyChanges, findMember, isStudentMember, type MemberChange, type Members } from '../members';
import { StoreModulePaths } from '../paths';
import { usePersonalInfoModule } from './personal-info';

/** `except`: ids of students who keep what they have. */
export type ChangeForAll = MemberChange & { except?: readonly string[] };

interface UserStatus {
  userId: string;
  configList?: MemberChange[];
}

/** Everybody in the room, by user id. The other modules keep ids only. */
export const useUsersModule = defineSharedStore(StoreModulePaths.usersModule, {
  state: () => ({ users: {} as Members }),
  getters: {
    getUserList: (state) => state.users,
  },
  commits: {
    initUsers(state, users?: Members) {
      if (users) state.users = users;
    },
    /** A known member's record gets no new fields. */
    addUser(state, record: MemberRecord) {
      const known = findMember(state.users, record.user_id);
      if (!known) state.users[record.user_id] = record;
      else Object.assign(known, Object.fromEntries(Object.entries(record).filter(([name]) => name in known)));
    },
    syncUserStatus(state, { userId, configList }: UserStatus) {
      const member = findMember(state.users, userId);
      if (member) applyChanges(member, configList);
    },
    syncAllUsersStatus(state, { except = [], ...change }: ChangeForAll) {
      for (const member of Object.values(state.users)) {
        if (isStudentMember(member) && !except.includes(member.user_id)) applyChanges(member, [change]);
      }
    },
    setNickname(state, { userId, newNickname }: { userId: string; newNickname: string }) {
      const member = findMember(state.users, userId);
      if (member) member.user_name = newNickname;
    },
  },
  actions: {
    SYNC_USERS_STATUS(status: UserStatus): void {
      useUsersModule().commit('syncUserStatus', status);
      useScreenShareMemberModule().setChange(status.userId);
      const self = usePersonalInfoModule();
      if (status.userId === self.getSelfUserId) self.commit('syncPersonalInfoStatus', status);
    },
    /** All students, the own record too when it is one. */
    SYNC_ALL_USERS_STATUS(change: ChangeForAll): void {
      useUsersModule().commit('syncAllUsersStatus', change);
      const self = usePersonalInfoModule();
      const isStudent = isOwnRoleStudent(self.role) && !self.userInfo.is_assistant;
      const isExcepted = change.except?.includes(self.getSelfUserId);
      if (isStudent && !isExcepted) self.commit('syncPersonalInfoStatus', { configList: [change] });
    },
  },
});

/** Choosing the students whose screens are shown. In this file because the two modules call each other. */
export const useScreenShareMemberModule = defineSharedStore(StoreModulePaths.screenShareMemberModule, {
  state: () => ({
    isShow: false,
    checkedMemberIds: [] as string[],
    /** The member whose record changed last, and whether it left. */
    isChange: { flag: false, userId: '' },
  }),
  getters: {
    getPanelState: (state) => state.isShow,
    getCheckedMemberIds: (state) => state.checkedMemberIds,
    getCheckedMembers: (state) => pickValues(useUsersModule().users, state.checkedMemberIds),
    getIsChange: (state) => state.isChange,
  },
  commits: {
    initScreenShareMembers(state) {
      state.isShow = true;
      state.checkedMemberIds = [];
    },
    setPanelState: setter('isShow'),
    setCheckedMemberIds(state, ids: string[]) {
      state.checkedMemberIds.push(...ids);
    },
    removeCheckedMember(state, userId: string) {
      state.checkedMemberIds = state.checkedMemberIds.filter((id) => id !== userId);
    },
    setIsChange: setter('isChange'),
  },
  actions: {
    setChange(userId: string): void {
      const member = findMember(useUsersModule().users, userId);
      useScreenShareMemberModule().commit('setIsChange', { flag: !member?.is_online, userId });
    },
  },
});
