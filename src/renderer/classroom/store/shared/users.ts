import type { MemberRecord } from '@common/records';
import { defineSharedStore } from '../define-shared-store';
import { useScreenShareMemberModule } from '../business/screen-share-member';
import { applyChanges, findMember, isStudentMember, type MemberChange, type Members } from '../members';
import { StoreModulePaths } from '../paths';
import { usePersonalInfoModule } from './personal-info';

interface UserStatus {
  userId: string;
  configList?: MemberChange[];
}

/** Everybody in the room, by user id. The other modules keep ids only. */
export const useUsersModule = defineSharedStore(StoreModulePaths.usersModule, {
  state: () => ({ users: {} as Members, opratorId: '' }),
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
    syncAllUsersStatus(state, change: MemberChange) {
      for (const member of Object.values(state.users)) {
        if (isStudentMember(member)) applyChanges(member, [change]);
      }
    },
    setNickname(state, { userId, newNickname }: { userId: string; newNickname: string }) {
      const member = findMember(state.users, userId);
      if (member) member.user_name = newNickname;
    },
    setOpratorId(state, userId: string) {
      state.opratorId = userId;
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
    SYNC_ALL_USERS_STATUS(change: MemberChange): void {
      useUsersModule().commit('syncAllUsersStatus', change);
      const self = usePersonalInfoModule();
      const isStudent = self.role === 1 && !self.userInfo.is_assistant;
      if (isStudent) self.commit('syncPersonalInfoStatus', { configList: [change] });
    },
  },
});
