import { computed, onScopeDispose, watch } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { exceptedBy, ImCustomMsgKinds as Kinds, MEMBER_ORDERS, RIGHTS_FOR_ALL } from '@classroom/constants';
import {
  useAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useScreenShareModule,
  useStatusBarModule,
} from '@classroom/store';
import { useClassroom } from '../page';
import { isInPlace } from './order-messages';

/** Whether this client may draw on the board. */
export function useBoardAuth() {
  const { services } = useClassroom();
  const { quorvoMsg } = services;
  const auth = useAuthModule();
  const root = useRootStore();
  const self = usePersonalInfoModule();
  const share = useScreenShareModule();
  const status = useStatusBarModule();

  const setAuth = (type: keyof typeof auth.authObj, isOn: boolean) =>
    auth.commit('setAuthObj', { type, status: isOn });

  /** A shared screen stands in the board's place; a teacher who shares his own keeps the right. */
  const isShareShown = () => share.getIsMultiShare || (share.getIsSingleShare && !self.selfIsStaff);

  const isOwnRight = computed(() => {
    const { [Kinds.AUTH_BOARD_MSG]: isGiven, [Kinds.UPTO_PLATFORM_MSG]: isOnPodium } = auth.authObj;
    return (
      status.online && !isShareShown() && (self.selfIsStaff || Boolean(isGiven && isOnPodium && root.inClass))
    );
  });

  function setBoardAuth(): void {
    const board = services.quorvoBoard;
    if (!board?.initFinished) return;
    auth.commit('setOwnBoardAuth', isOwnRight.value);
    board.setDrawEnable(isOwnRight.value && !auth.getIsMP4, self.selfIsStaff);
  }
  watch([isOwnRight, () => auth.getIsMP4, () => share.getIsOpenScreenCapture], setBoardAuth);

  /** The right as the server gave it at the entry; later changes come as messages. */
  function readRights(): void {
    if (self.selfIsStaff) {
      const lesson = services.lesson.getLessonData();
      for (const { kind, forAll } of RIGHTS_FOR_ALL.map((right) => MEMBER_ORDERS[right])) {
        const flag = lesson[forAll.field];
        if (typeof flag === 'number') setAuth(kind, !flag);
      }
      return;
    }
    const { is_forbid_board: isForbidden, on_platform: isOnPodium } = self.userInfo;
    if (isForbidden !== undefined) setAuth(Kinds.AUTH_BOARD_MSG, !isForbidden);
    if (isOnPodium !== undefined) setAuth(Kinds.UPTO_PLATFORM_MSG, Boolean(isOnPodium));
  }

  let knowsRights = false;
  onScopeDispose(
    services.on('boardInitFinished', () => {
      // A board that is made anew changes no rights.
      if (!knowsRights) readRights();
      knowsRights = true;
      setBoardAuth();
    }),
  );

  const isOwn = (member?: { user_id: string }) => member?.user_id === self.getSelfUserId;
  endWithScope(
    ...RIGHTS_FOR_ALL.map((right) => {
      const { kind } = MEMBER_ORDERS[right];
      return quorvoMsg.on(`getCustomMsg-${kind}`, ({ data }) => {
        if ('all' in data && !exceptedBy(data).includes(self.getSelfUserId)) setAuth(kind, data.all);
        // On the teaching side these say what all students may do.
        else if (isOwn(data.userInfo) && !self.selfIsStaff) setAuth(kind, !data.flag);
      });
    }),
    quorvoMsg.on(`getCustomMsg-${Kinds.UPTO_PLATFORM_MSG}`, ({ data }) => {
      const { userInfo, flag } = data;
      if (!isOwn(userInfo) || isInPlace(userInfo.user_id, flag)) return;
      setAuth(Kinds.UPTO_PLATFORM_MSG, Boolean(flag));
      if (!flag) setAuth(Kinds.AUTH_BOARD_MSG, false);
      // After a break the user has the right that everybody else sees at his picture.
      else if (userInfo.is_forbid_board !== undefined) {
        setAuth(Kinds.AUTH_BOARD_MSG, !userInfo.is_forbid_board);
      }
    }),
  );
}
