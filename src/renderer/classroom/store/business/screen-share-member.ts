/*
 * Holds the state of the panel for choosing members: whether it shows, which ids are checked, and
 * whose record changed last. Opening through initScreenShareMembers starts with an empty choice,
 * while setPanelState leaves the choice alone.
 */
import { pickValues } from '@foundation/utilities/lists';
import { defineSharedStore, setter } from '../define-shared-store';
import { findMember } from '../members';
import { StoreModulePaths } from '../paths';
import { useUsersModule } from '../shared/users';

/** Choosing the students whose screens are shown. */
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
      // Adds to the choice and doesn't look for duplicates: after [a], passing [a, b] gives [a, a,
      // b]. Removing a takes out both.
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
      // A member without a record counts as having left, so flag is true for him as well.
      useScreenShareMemberModule().commit('setIsChange', { flag: !member?.is_online, userId });
    },
  },
});
