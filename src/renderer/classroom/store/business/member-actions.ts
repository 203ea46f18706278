/*
 * Brings what is heard about members into the users store and the id lists of the class store.
 * Single changes pass through syncUser, which also logs them as recent. A complete list from the
 * server is first weighed against that log by readUserList; its result then updates the records,
 * the online, podium, board and teacher lists, and the members' board modes. Forgetting log
 * entries is how the actions here let the server's word count again.
 */
import type { MemberRecord } from '@common/records';
import { ListedRoles } from '@common/roles';
import { steadyNow } from '@common/steady-time';
import { FIELDS_SET_BY_PODIUM } from '../../constants';
import { findMember, isAssistantMember, type MemberChange } from '../members';
import { useClassGlobalModule } from '../shared/class-global';
import { usePersonalInfoModule } from '../shared/personal-info';
import { useUsersModule, type ChangeForAll } from '../shared/users';
import {
  forgetChanges,
  forgetChangesBefore,
  hasMovedLately,
  noteChanges,
  wasChangedLately,
} from './recent-changes';
import { readUserList, type UserListAnswer } from './user-list';

/** What changes with a place on the podium. */
const PLACE_FIELDS = [...FIELDS_SET_BY_PODIUM, 'platform_order', 'on_board_mode'];

type StateChange = { type?: 'all' | (string & {}); userId?: string } & ChangeForAll;

export function syncUser(userId: string, ...configList: MemberChange[]): void {
  // The same fields are logged and stored, so that wasChangedLately can answer for them during the
  // next 10 seconds.
  noteChanges(
    userId,
    configList.map(({ stateType }) => stateType),
  );
  useUsersModule().SYNC_USERS_STATUS({ userId, configList });
}

/** People come, go and change. */
export const memberActions = {
  /** False when the list contradicts what the room heard a moment ago: a later one is to decide. */
  initUserList(told: UserListAnswer, askedAt = steadyNow()): boolean {
    // The whole answer is applied even when the result is false; the return value only tells the
    // caller that another list is needed.
    const { commit } = useClassGlobalModule();
    const ownId = usePersonalInfoModule().getSelfUserId;
    const answer = readUserList(told, useUsersModule().users, ownId, {
      // Having been logged before the request doesn't make a change old. One logged at 3 s still
      // counts when a list asked for at 5 s is read at 6 s, but no longer at 13 s, unless the
      // member's changes were forgotten meanwhile.
      wasChangedLately: (member, field) => wasChangedLately(member, field, askedAt),
      hasMovedLately,
    });
    const places = answer.on_board_detail;
    useUsersModule().commit('initUsers', answer.user_data);
    usePersonalInfoModule().commit('setKeptOff', answer.keptOff);
    // Members who left while this client was offline are only missing from the new lists.
    const online = new Set(answer.online_user_ids);
    for (const id of useClassGlobalModule().onlineUserIdList) {
      if (!online.has(id)) commit('REMOVE_ONLINE_USER_ID', id);
    }
    for (const id of useClassGlobalModule().onPlatformUserIdList) {
      if (!answer.platform_user_ids.includes(id)) commit('REMOVE_ON_PLATFORM_USER_ID', id);
    }
    // Only the ids matter here; the keys of board_user_ids are dropped.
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
    // The first of the online teachers becomes the teacher of the class.
    commit('setTeacher', answer.user_data[answer.online_teacher_ids[0] ?? '']);

    for (const [userId, { on_board_mode: mode }] of Object.entries(places)) {
      const configList: MemberChange[] = [{ stateType: 'on_board_mode', flag: mode }];
      // Stored directly and not through syncUser: these modes come from the list itself, and
      // logging them would make them look like news that the next list doesn't know.
      useUsersModule().SYNC_USERS_STATUS({ userId, configList });
    }
    return !answer.isDoubtful;
  },

  /**
   * Asked for when the server has moved members by itself. Of all others the room may have heard something that the
   * server does not know yet.
   */
  initFinalUserList(answer: UserListAnswer, askedAt: number): boolean {
    const { users } = useUsersModule();
    for (const [userId, { on_platform }] of Object.entries(answer.user_data)) {
      // A member without a record counts as being off the podium.
      const isMoved = Boolean(on_platform) !== Boolean(findMember(users, userId)?.on_platform);
      // Must come before initUserList, which reads the log. With a list asked for at 20 s, a place
      // change logged at 18 s is dropped and one logged at 21 s stays.
      if (isMoved) forgetChangesBefore(askedAt, userId, PLACE_FIELDS);
    }
    return memberActions.initUserList(answer, askedAt);
  },

  addNewUser(record: MemberRecord): void {
    const { commit, carousel } = useClassGlobalModule();
    const { user_id: userId } = record;
    // The order matters: forgetting covers what was logged up to now, so is_online has to be noted
    // afterwards to count as recent.
    forgetChanges(userId);
    noteChanges(userId, ['is_online']);
    useUsersModule().commit('addUser', record);
    if (record.role !== ListedRoles.TEACHER) commit('ADD_ONLINE_IDS_LIST', userId);
    else if (!isAssistantMember(record)) {
      commit('ADD_TEACHER_IDS_LIST', userId);
      syncUser(userId, { stateType: 'is_online', flag: 1 });
    }
    if (record.role !== ListedRoles.STUDENT_OR_ASSISTANT) return;
    // A student who arrives off the podium joins the carousel's next list while the carousel is
    // open; assistants don't.
    if (!record.on_platform) {
      if (carousel.isOpenCarousel && !isAssistantMember(record))
        commit('ADD_NEXT_ON_PLATFORM_IDS_LIST', userId);
    } else if (isAssistantMember(record)) {
      commit('ADD_ON_PLATFORM_ASSISTANT', { userId, userList: useUsersModule().users });
    } else commit('ADD_ON_PLATFORM_IDS_LIST', userId);
  },

  // Forgetting comes last so that it also covers the change syncUser has just logged. Lists asked
  // for from then on decide about this member's fields, though hasMovedLately still sees a recent
  // is_online entry.
  offlineUser({ userId, ...change }: { userId: string } & MemberChange): void {
    useClassGlobalModule().commit('REMOVE_ONLINE_USER_ID', userId);
    syncUser(userId, change as MemberChange);
    // The server keeps the places of a member who has left until somebody else needs them.
    forgetChanges(userId);
  },

  syncStateNewAction({ type, userId, ...change }: StateChange): void {
    if (type === 'all') {
      // Logged without a user id, which wasChangedLately applies to students only.
      noteChanges(undefined, [change.stateType]);
      useUsersModule().SYNC_ALL_USERS_STATUS(change as ChangeForAll);
    } else if (userId) syncUser(userId, change as MemberChange);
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

/**
 * Sends the new total, not the difference. A missing record or reward counts as 0, so adding gives
 * 1 and taking away gives 0.
 */
function changeReward(userId: string, difference: 1 | -1): void {
  const reward = useUsersModule().users[userId]?.reward || 0;
  // Two may take the last one at the same time.
  syncUser(userId, { stateType: 'reward', flag: Math.max(0, reward + difference) });
}
