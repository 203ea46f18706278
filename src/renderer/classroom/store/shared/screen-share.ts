import { ScreenShareEnums, SwitchStatus } from '../../constants/screen-share';
import { defineSharedStore, setter } from '../define-shared-store';
import { StoreModulePaths } from '../paths';
import { usePersonalInfoModule } from './personal-info';

const { sourceKinds, shareTypes, operateBar } = ScreenShareEnums;
export type SourceKind = keyof typeof sourceKinds;
export type OperateBarStatus = keyof typeof operateBar;

const nobodyShares = () => ({
  userId: '',
  isSharing: false,
  selectTabType: sourceKinds.screen as SourceKind,
  isAllowRemoteControl: false,
});
const openBar = () => ({ status: operateBar.maximize as OperateBarStatus, currentTalkingUser: '' });

/** A share of several screens as the server keeps it, for members who come later. */
export interface StoredMultiShare {
  isMultiShare: boolean;
  controllerId: string;
  puppetId: string;
  isAllowControl: boolean;
  screenType: SourceKind;
  switchStatus: keyof typeof SwitchStatus;
  perspectiveFollow: boolean;
}

export const useScreenShareModule = defineSharedStore(StoreModulePaths.screenShareModule, {
  state: () => ({
    isSingleShare: false,
    isMultiShare: false,
    multiControllerId: '',
    currentMultiMsgStep: '',
    currentSwitchStatus: SwitchStatus.fulfilled as SwitchStatus,
    currentScreenSharingUser: nobodyShares(),
    multiShareFirstConfirm: null as boolean | null,
    multiSharePerspectiveFollow: true,
    operateBar: openBar(),
    isShareSound: false,
    shareIsLoading: false,
    isPaused: false,
    isInit: false,
    shareFailed: { actionType: '', times: 0 },
    isMoveOnSharing: true,
    isCanDrag: true,
  }),
  getters: {
    getCurrentSharingUserDetail: (state) => state.currentScreenSharingUser,
    getCurrentSharingUserId: (state) => state.currentScreenSharingUser.userId,
    getIsSingleShare: (state) => state.isSingleShare,
    getIsMultiShare: (state) => state.isMultiShare,
    getIsOpenScreenCapture: (state) => state.isSingleShare || state.isMultiShare,
    getHasSomeoneSharing: (state) => Boolean(state.currentScreenSharingUser.userId),
    /** A whole screen is shared, not a window. */
    getSharingStatus: (state) =>
      state.isSingleShare && state.currentScreenSharingUser.selectTabType === sourceKinds.screen,
    getIsSelfScreenSharing: ({ currentScreenSharingUser: { userId, isSharing } }) =>
      isSharing && userId !== '' && userId === usePersonalInfoModule().getSelfUserId,
    getControllerId: (state) => state.multiControllerId,
    getCurrentMultiMsgStep: (state) => state.currentMultiMsgStep,
    getCurrentSwitchStatus: (state) => state.currentSwitchStatus,
    getOperateBarStatus: (state) => state.operateBar.status,
    getCurrentTalkingFirstUserId: (state) => state.operateBar.currentTalkingUser,
    getIsShareSound: (state) => state.isShareSound,
    getShareIsLoading: (state) => state.shareIsLoading,
    getShareFailed: (state) => state.shareFailed,
    getIsMultiShareFirstConfirm: (state) => state.multiShareFirstConfirm,
    getMultiSharePerspectiveFollow: (state) => state.multiSharePerspectiveFollow,
    getIsMoveOnSharing: (state) => state.isMoveOnSharing,
    getIsPaused: (state) => state.isPaused,
    getIsInit: (state) => state.isInit,
    getIsCanDrag: (state) => state.isCanDrag,
  },
  commits: {
    /** Anything but the two kinds ends the share. */
    setScreenSharingType(state, type: keyof typeof shareTypes | '') {
      state.isSingleShare = type === shareTypes.single;
      state.isMultiShare = type === shareTypes.multi;
    },
    setControllerId: setter('multiControllerId'),
    setCurrentMultiMsgStep: setter('currentMultiMsgStep'),
    setFirstConfirm: setter('multiShareFirstConfirm'),
    setCurrentSwitchStatus: setter('currentSwitchStatus'),
    updateCurrentSharingUserId: (state, id: string) => void (state.currentScreenSharingUser.userId = id),
    updateCurrentIsSharing: (state, flag: boolean) => void (state.currentScreenSharingUser.isSharing = flag),
    updateCurrentSharingUserSelectTabType: (state, kind: SourceKind) =>
      void (state.currentScreenSharingUser.selectTabType = kind),
    updateCurrentSharingUserIsAllowControl: (state, flag: boolean) =>
      void (state.currentScreenSharingUser.isAllowRemoteControl = flag),
    resetCurrentScreenSharingUser: (state) => void (state.currentScreenSharingUser = nobodyShares()),
    setOperateBarStatus: (state, status: OperateBarStatus) => void (state.operateBar.status = status),
    setCurrentTalkingUser: (state, userId: string) => void (state.operateBar.currentTalkingUser = userId),
    resetOperateBar: (state) => void (state.operateBar = openBar()),
    setMultiSharePerspectiveFollow: setter('multiSharePerspectiveFollow'),
    updateIsShareSound: setter('isShareSound'),
    updateShareIsLoading: setter('shareIsLoading'),
    updateShareFailed: setter('shareFailed'),
    setIsMoveOnSharing: setter('isMoveOnSharing'),
    setIsPaused: setter('isPaused'),
    setIsInit: setter('isInit'),
    setIsCanDrag: setter('isCanDrag'),
  },
  actions: {
    initScreenSharing(share: StoredMultiShare): void {
      if (!share.isMultiShare) return;
      const { commit } = useScreenShareModule();
      commit('setMultiSharePerspectiveFollow', share.perspectiveFollow);
      if (!share.perspectiveFollow) return;
      commit('setScreenSharingType', shareTypes.multi);
      commit('setControllerId', share.controllerId);
      commit('setCurrentSwitchStatus', SwitchStatus[share.switchStatus]);
      commit('updateCurrentSharingUserId', share.puppetId);
      commit('updateCurrentSharingUserSelectTabType', share.screenType);
      commit('updateCurrentSharingUserIsAllowControl', share.isAllowControl);
      commit('setIsInit', true);
    },
  },
});
