/*
 * Moves members onto and off the podium and the board. Each action changes two places that have to
 * agree: the id lists in the class store, by a commit, and the fields of the member's own record,
 * through syncUser. The latter also logs the fields as recent, so that an older members' list can
 * be told from newer news.
 */
import type { Flag } from '@common/records';
import { OnBoardMode, setByPodium, type BoardPlacement, type OrderedField } from '../../constants';
import { isAssistantMember, type MemberChange } from '../members';
import { useRootStore } from '../root';
import { useClassGlobalModule } from '../shared/class-global';
import { useUsersModule } from '../shared/users';
import { syncUser } from './member-actions';

/**
 * Text passes unchanged and anything else becomes JSON; without data the result is "{}".
 */
export function toDragText(dragData: unknown = {}): string {
  return typeof dragData === 'string' ? dragData : JSON.stringify(dragData);
}

function changesBy(isOnPodium: boolean): MemberChange[] {
  const changes = Object.entries(setByPodium(isOnPodium)) as [OrderedField, Flag][];
  return changes.map(([stateType, flag]) => ({ stateType, flag }));
}

/** Onto the podium and the board, and off them. */
export const podiumActions = {
  addOnPlatformId(userId: string): void {
    const { commit, carousel } = useClassGlobalModule();
    const userList = useUsersModule().users;
    const member = userList[userId];
    // A member without a record is treated as a student. The one-to-one list is used only when
    // platformNum is 1.
    if (member && isAssistantMember(member)) commit('ADD_ON_PLATFORM_ASSISTANT', { userId, userList });
    else if (useRootStore().platformNum === 1) commit('UPDATE_ONE_VS_ONE_LIST', userId);
    else commit('ADD_ON_PLATFORM_IDS_LIST', userId);
    syncUser(userId, ...changesBy(true));
    // The own record may know less than the list.
    if (member) syncUser(userId, { stateType: 'is_forbid_board', flag: member.is_forbid_board });
    // Whoever is on the podium no longer waits for a turn in the carousel.
    if (carousel.isOpenCarousel) commit('REMOVE_NEXT_ON_PLATFORM_IDS_LIST', userId);
  },

  removeOnPlatformId(userId: string): void {
    useClassGlobalModule().commit('REMOVE_ON_PLATFORM_USER_ID', userId);
    syncUser(userId, ...changesBy(false), { stateType: 'platform_order', flag: 0 });
  },

  addOnBoardId({ userId, onBoardDetail }: { userId: string; onBoardDetail: BoardPlacement }): void {
    const { commit, boardUserIdObj: board } = useClassGlobalModule();
    const isGrid = board.mode === OnBoardMode.adaptive;
    // In the adaptive mode the members already on the board decide, otherwise the wish of the
    // newcomer. With two members in the grid a third joins it even if free was asked for; with an
    // empty list the mode becomes free.
    const wantsGrid = isGrid ? board.list.length > 0 : onBoardDetail.mode === OnBoardMode.adaptive;
    const mode = wantsGrid ? OnBoardMode.adaptive : OnBoardMode.free;
    if (isGrid) for (const id of board.list) syncUser(id, { stateType: 'on_board_mode', flag: mode });

    commit('ADD_ON_BOARD_IDS_LIST', {
      list: userId,
      onBoardDetail: { [userId]: { on_board_mode: mode, drag_data: toDragText(onBoardDetail.dragData) } },
    });
    syncUser(userId, { stateType: 'on_board', flag: 1 }, { stateType: 'on_board_mode', flag: mode });
  },

  removeOnBoardId(userId: string): void {
    useClassGlobalModule().commit('REMOVE_ON_BOARD_USER_ID', userId);
    // Only this member's mode is reset; the records of the others on the board stay as they are.
    syncUser(
      userId,
      { stateType: 'on_board', flag: 0 },
      { stateType: 'on_board_mode', flag: OnBoardMode.free },
    );
  },

  batchUpdateOnBoardStatus({ userIdList, flag }: { userIdList: string[]; flag: Flag }): void {
    // One mode holds for the whole batch: adaptive when putting members on the board, free when
    // taking them off.
    const mode = flag ? OnBoardMode.adaptive : OnBoardMode.free;
    for (const id of userIdList) {
      syncUser(id, { stateType: 'on_board', flag }, { stateType: 'on_board_mode', flag: mode });
    }
    useClassGlobalModule().commit('UPDATE_ON_BOARD_ALL_USER_ID', { userIdList, flag });
  },
};
