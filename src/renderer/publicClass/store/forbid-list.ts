/*
 * Keeps muted viewers twice: as records to list, and as a lookup by id that tells whether one
 * viewer is muted.
 */
import { defineStore } from 'pinia';

export interface MutedUser {
  user_id: string;
  user_name?: string;
  avatar?: string;
}

/** Viewers who may not write. */
export const useForbidListModule = defineStore('forbidListModule', {
  state: () => ({ forbidList: [] as MutedUser[], forbidCount: 0, forbidId: {} as Record<string, true> }),
  getters: {
    getIfForbid: (state) => (userId: string) => state.forbidId[userId] === true,
  },
  actions: {
    setForbidList(list: MutedUser[]) {
      this.forbidList = list;
      // Built anew, so ids set singly before are dropped unless the list holds them.
      this.forbidId = Object.fromEntries(list.map(({ user_id }) => [user_id, true as const]));
    },
    // Changes the lookup only; forbidList and forbidCount stay as they are.
    setForbid(userId: string) {
      this.forbidId[userId] = true;
    },
    removeForbid(userId: string) {
      delete this.forbidId[userId];
    },
  },
});
