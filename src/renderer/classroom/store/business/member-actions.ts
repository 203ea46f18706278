import type { Flag, MemberRecord } from '@common/records';
import { findMember, isAssistantMember, type MemberChange, type Members } from '../members';
import { useClassGlobalModule, type StoredBoardPlaces } from '../shared/class-global';
import { usePersonalInfoModule } from '../shared/personal-info';
import { useUsersModule } from '../shared/users';

/** The members' list of the server. */
export interface UserListAnswer {
  user_data: Members;
  online_user_ids: string[];
  online_teacher_ids: string[];
  platform_user_ids: string[];
  board_user_ids: string[] | Record<string, string>;
  on_board_detail: StoredBoardPlaces;
}

type StateChange = { type?: 'all' | (string & {}); userId?: string } & MemberChange;

export function syncUser(userId: string, ...configList: MemberChange[]): void {
  useUsersModule().SYNC_USERS_STATUS({ userId, configList });
}

/** After a reload the server may count the own connection as lost, though this client is here. */
function countOneself(answer: UserListAnswer): void {
  const userId = usePersonalInfoModule().getSelfUserId;
  const own = findMember(answer.user_data, userId);
  if (!own) return;
  own.is_online = 1;
  if (own.role !== 0 && !answer.online_user_ids.includes(userId)) answer.online_user_ids.push(userId);
}

/** People come, go and change. */
export const memberActions = {
  initUserList(answer: UserListAnswer): void {
    const { commit } = useClassGlobalModule();
    const places = answer.on_board_detail ?? {};
    countOneself(answer);
    useUsersModule().commit('initUsers', answer.user_data);
    // Whoever left while this client was cut off is only missing from the new lists.
    const online = new Set(answer.online_user_ids);
    for (const id of useClassGlobalModule().onlineUserIdList) {
      if (!online.has(id)) commit('REMOVE_ONLINE_USER_ID', id);
    }
    for (const id of useClassGlobalModule().onPlatformUserIdList) {
      if (!answer.platform_user_ids.includes(id)) commit('REMOVE_ON_PLATFORM_USER_ID', id);
    }
    const onBoard = Object.values(answer.board_user_ids);
    for (const id of useClassGlobalModule().boardUserIdObj.list) {
      if (!onBoard.includes(id)) commit('REMOVE_ON_BOARD_USER_ID', id);
    }
    commit('ADD_ONLINE_IDS_LIST', answer.online_user_ids);
    commit('INIT_ON_PLATFORM_LIST', answer.platform_user_ids);
    commit('INIT_ASSISTANT_ON_PLATFORM_IDS_LIST', {
      platform_user_ids: answer.platform_user_ids,
      userList: answer.user_data,
    });
    commit('ADD_ON_BOARD_IDS_LIST', {
      list: onBoard,
      onBoardDetail: places,
      isInit: true,
    });
    commit('ADD_TEACHER_IDS_LIST', answer.online_teacher_ids);
    commit('setTeacher', answer.user_data[answer.online_teacher_ids[0] ?? '']);

    const placed = Object.entries(places).map(([userId, { on_board_mode: mode }]) => ({
      userId,
      mode: Number(mode) as Flag,
    }));
    for (const { userId, mode } of placed) syncUser(userId, { stateType: 'on_board_mode', flag: mode });
  },

  addNewUser(record: MemberRecord): void {
    const { commit, carousel } = useClassGlobalModule();
    const { user_id: userId } = record;
    useUsersModule().commit('addUser', record);
    if (record.role !== 0) commit('ADD_ONLINE_IDS_LIST', userId);
    else if (!isAssistantMember(record)) {
      commit('ADD_TEACHER_IDS_LIST', userId);
      syncUser(userId, { stateType: 'is_online', flag: 1 });
    }
    if (record.role !== 1) return;
    if (!record.on_platform) {
      if (carousel.isOpenCarousel && !isAssistantMember(record))
        commit('ADD_NEXT_ON_PLATFORM_IDS_LIST', userId);
    } else if (isAssistantMember(record)) {
      commit('ADD_ON_PLATFORM_ASSISTANT', { userId, userList: useUsersModule().users });
    } else commit('ADD_ON_PLATFORM_IDS_LIST', userId);
  },

  offlineUser({ userId, ...change }: { userId: string } & MemberChange): void {
    useClassGlobalModule().commit('REMOVE_ONLINE_USER_ID', userId);
    syncUser(userId, change as MemberChange);
  },

  syncStateNewAction({ type, userId, ...change }: StateChange): void {
    if (type === 'all') useUsersModule().SYNC_ALL_USERS_STATUS(change as MemberChange);
    else if (userId) syncUser(userId, change as MemberChange);
  },

  removeTeacherId(userId: string): void {
    useClassGlobalModule().commit('REMOVE_TEACHER_ID', userId);
  },

  addReward(userId: string): void {
    changeReward(userId, 1);
  },

  reduceReward(userId: string): void {
    changeReward(userId, -1);
  },
};

function changeReward(userId: string, difference: 1 | -1): void {
  const reward = useUsersModule().users[userId]?.reward || 0;
  // Two may take the last one at the same time.
  syncUser(userId, { stateType: 'reward', flag: Math.max(0, reward + difference) });
}
