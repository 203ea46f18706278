/*
 * Keeps in one Pinia store the account's record, the flags that mark news, and which dialogs of
 * the entrance are open. `UserService` writes the account here when a login is confirmed and
 * empties it on a new login. `useUpdate` both sets `versionModalState` and watches it, so writing
 * that field can start a version check. Apart from `openUpdateView` and `closeAccountDialogs`,
 * each action sets a single field.
 */
import { defineStore } from 'pinia';
import type { UserRecord } from '@common/records';

interface EntranceState {
  /** Empty until the server has confirmed the login. */
  userInfo: Partial<UserRecord>;
  unionId: string | null;
  hasNewLesson: boolean;
  hasNewLessonPub: boolean;
  /** 0 closed, 1 open, 2 open and the password dialog follows. */
  bindPhoneState: 0 | 1 | 2;
  bindWechatState: boolean;
  setPasswordState: boolean;
  verifyPhoneState: boolean;
  versionModalState: '' | 'update' | 'about';
  hasNewVersion: boolean;
  switchLanguageState: boolean;
  isShowUpdateWindow: boolean;
}

/** State that the screens of the entrance share. Fields are read as they are and written by these actions. */
export const useEntranceStore = defineStore('entrance', {
  state: (): EntranceState => ({
    userInfo: {},
    unionId: null,
    hasNewLesson: false,
    hasNewLessonPub: false,
    bindPhoneState: 0,
    bindWechatState: false,
    setPasswordState: false,
    verifyPhoneState: false,
    versionModalState: '',
    hasNewVersion: false,
    switchLanguageState: false,
    isShowUpdateWindow: false,
  }),
  actions: {
    changeUserInfo(user: Partial<UserRecord>) {
      // Replaces the record instead of merging. A partial change must first be spread over the old
      // record, as `accountChanged` does, while `{}` wipes the previous user's data.
      this.userInfo = user;
    },
    setUnionId(id: unknown) {
      // Anything but a string is ignored, so the id stays null until a first string arrives. An
      // empty string does replace an earlier id.
      if (typeof id === 'string') this.unionId = id;
    },
    changeHasNewLesson(flag: boolean) {
      this.hasNewLesson = flag;
    },
    changeHasNewLessonPub(flag: boolean) {
      this.hasNewLessonPub = flag;
    },
    changeBindPhoneState(state: EntranceState['bindPhoneState']) {
      this.bindPhoneState = state;
    },
    changeBindWechatState(flag: boolean) {
      this.bindWechatState = flag;
    },
    changeSetPasswordState(flag: boolean) {
      this.setPasswordState = flag;
    },
    changeVerifyPhoneState(flag: boolean) {
      this.verifyPhoneState = flag;
    },
    changeVersionModalState(view: EntranceState['versionModalState']) {
      this.versionModalState = view;
    },
    changeHasNewVersion(flag: boolean) {
      this.hasNewVersion = flag;
    },
    /** Opening the view marks the news as read. */
    openUpdateView() {
      // The check that opening the view sets off isn't a start check, so it doesn't raise this
      // flag again.
      this.hasNewVersion = false;
      this.versionModalState = 'update';
    },
    changeSwitchLanguage(flag: boolean) {
      this.switchLanguageState = flag;
    },
    closeAccountDialogs() {
      // One patch tells subscribers of a single change. The version view isn't touched.
      this.$patch({
        bindPhoneState: 0,
        bindWechatState: false,
        setPasswordState: false,
        verifyPhoneState: false,
        switchLanguageState: false,
      });
    },
    changeisShowUpdateWindow(flag: boolean) {
      this.isShowUpdateWindow = flag;
    },
  },
});

export type EntranceStore = ReturnType<typeof useEntranceStore>;
