import type { Flag, RoleCode } from '@common/records';
import { isOwnRoleStaff, RoleConstants } from '@common/roles';
import type { DeviceField } from '../../constants';
import { defineSharedStore, setter } from '../define-shared-store';
import { applyChanges, type MemberChange, type OwnRecord } from '../members';
import { StoreModulePaths } from '../paths';

/** The user of this client. */
export const usePersonalInfoModule = defineSharedStore(StoreModulePaths.personalInfoModule, {
  state: () => ({
    role: RoleConstants.STUDENT as RoleCode,
    userInfo: {} as Partial<OwnRecord>,
    guidanceShow: true,
    isMemberListExport: false,
    /** Own devices that are off, though the latest members' list has them on. */
    keptOff: [] as DeviceField[],
  }),
  getters: {
    selfIsStaff: (state) => isOwnRoleStaff(state.role),
    getSelfUserId: (state) => state.userInfo.user_id ?? '',
    getUserInfo: (state) => state.userInfo,
    getSelfUserAvatar: (state) => state.userInfo.avatar,
    getUserCameraState: (state) => state.userInfo.is_forbid_camera,
    getUserMicrophoneState: (state) => state.userInfo.is_forbid_microphone,
    getUserForbidWordState: (state) => state.userInfo.is_forbid_words,
    getUserForbidBoardState: (state) => state.userInfo.is_forbid_board,
    getUserOnBoardState: (state) => state.userInfo.on_board,
    getUserPlatformState: (state) => state.userInfo.on_platform,
    getUserOnlineState: (state) => state.userInfo.is_online,
    getUserReward: (state) => state.userInfo.reward,
    getIsAllowAlterNickname: (state) => state.userInfo.global_update_nickname,
    getGuidanceShow: (state) => state.guidanceShow,
    /** The tour was taken, or skipped, at this client. */
    getGuidanceStatus: (state) => {
      // The storage tells nobody of changes; the end of a tour makes the answer fresh.
      void state.guidanceShow;
      const key = isOwnRoleStaff(state.role) ? 'teacher_guidance' : 'student_guidance';
      return localStorage.getItem(key) !== null;
    },
  },
  commits: {
    initRole: setter('role'),
    /** Fields that are already held win. */
    setUserInfo(state, record: Partial<OwnRecord>) {
      state.userInfo = { ...record, ...state.userInfo };
    },
    syncPersonalInfoStatus(state, { configList }: { configList?: MemberChange[] }) {
      applyChanges(state.userInfo, configList);
    },
    SYNC_SELF_STATE(state, change: MemberChange) {
      applyChanges(state.userInfo, [change]);
    },
    closeGuidance(state) {
      state.guidanceShow = false;
    },
    setStopTime(state, time: string) {
      state.userInfo.stop_time = time;
    },
    setClassTimes(state, times: Pick<OwnRecord, 'current_time' | 'actual_start_time'>) {
      Object.assign(state.userInfo, times);
    },
    setIsMemberListExport: setter('isMemberListExport'),
    setKeptOff: setter('keptOff'),
    setPersonalInfoNickname(state, name: string) {
      state.userInfo.user_name = name;
    },
    setIsAllowAlterNickname(state, flag: Flag) {
      state.userInfo.global_update_nickname = flag;
    },
  },
  actions: {
    initUserInfo(record: Partial<OwnRecord> & { role: RoleCode }): void {
      const self = usePersonalInfoModule();
      self.commit('setUserInfo', record);
      self.commit('initRole', record.role);
    },
    changeForbidWordState(isForbidden: boolean | number): void {
      const flag = isForbidden ? 1 : 0;
      usePersonalInfoModule().commit('SYNC_SELF_STATE', { stateType: 'is_forbid_words', flag });
    },
  },
});
