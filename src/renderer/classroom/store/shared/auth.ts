import { ImCustomMsgKinds as Kinds, type ImCustomMsgKind } from '@common/class-message-kinds';
import { defineSharedStore, setter } from '../define-shared-store';
import { StoreModulePaths } from '../paths';

/** Rights at this client, by the kind of message that changes them. */
export const useAuthModule = defineSharedStore(StoreModulePaths.authModule, {
  state: () => ({
    authObj: {
      [Kinds.AUTH_MIC_MSG]: true,
      [Kinds.AUTH_BOARD_MSG]: false,
      [Kinds.AUTH_BOARD_ISMP4]: false,
      [Kinds.UPTO_PLATFORM_MSG]: false,
      [Kinds.SCREEN_CAPTURE_AUTH]: false,
    } as Partial<Record<ImCustomMsgKind, boolean>>,
    boardAuth: false,
  }),
  getters: {
    getAuthObj: (state) => state.authObj,
    getOwnBoardAuth: (state) => state.boardAuth,
    getIsMP4: (state) => state.authObj[Kinds.AUTH_BOARD_ISMP4],
    getIsCapture: (state) => state.authObj[Kinds.SCREEN_CAPTURE_AUTH],
  },
  commits: {
    setAuthObj(state, { type, status }: { type: ImCustomMsgKind; status: boolean }) {
      state.authObj[type] = status;
    },
    setOwnBoardAuth: setter('boardAuth'),
  },
});
