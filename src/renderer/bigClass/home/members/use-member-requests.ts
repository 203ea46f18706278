/*
 * Carries out what the window of the members' list asks for over IPC, and applies changes of
 * nicknames heard from the room. Requests about a member's rights go to the podium; those for the
 * class are served here and end in a message to that window, a toast or a report. Both nickname
 * requests pass through `store`, which queues them by subject. `switchNotices` ties listener and
 * request together: a request that is under way sees from the count whether the room has heard of
 * the switch since it was sent.
 */
import { endWithScope } from '@foundation/utilities/end-with-scope';
import type { ClassRequest, MemberRequest } from '@classroom/bridge/class-page-messages';
import { ImCustomMsgKinds as Kinds, MEMBER_ORDERS, RIGHTS } from '@classroom/constants';
import { usePodium } from '../../orders/podium';
import { turnsOf } from '../../orders/podium-services';
import { usePersonalInfoModule, useUsersModule } from '@classroom/store';
import type { Flag } from '@common/records';
import { carryOut, failureText, HttpFailure, leaveTrace } from '@foundation/http';
import { ownTexts, t } from '@foundation/language';
import { bigClassKpiReport } from '@foundation/reports';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { useCarousel } from '../../orders/use-carousel';
import { tellSilence } from '../../tell-silence';

/** With this code the server's own words say what happened to a nickname. */
const OWN_WORDS = 7;
const MEMBER_LIST = 'bigClassMemberList';
const requestText = ownTexts({ exportFailed: { zh: '导出失败！', en: 'Export failed!' } });

/** Does what the window of the members' list asks for, and follows changes of nicknames. */
export function useMemberRequests(): void {
  const { services, ipc } = useClassroom();
  const { user, courseManage, quorvoTim } = services;
  const podium = usePodium(services);
  const self = usePersonalInfoModule();
  const { changeSettings } = useCarousel();
  let switchNotices = 0;

  function changeMember({ type, data }: MemberRequest): void {
    const { userInfo, userId, flag } = data;
    // Handled before the check for `userInfo`, since this order needs no more than the id; the
    // others hand over the whole record.
    if (type === Kinds.FORBIDDEN_WORD_MSG) {
      if (userId) podium._changeDiscussAuth(userId, flag);
      return;
    }
    if (!userInfo) return;
    // Looks for the right whose order has this kind. A kind that is neither a right nor the
    // podium's is dropped without a word.
    const right = RIGHTS.find((one) => MEMBER_ORDERS[one].kind === type);
    if (right) void podium._changeRight(right, userInfo, flag);
    else if (type === Kinds.UPTO_PLATFORM_MSG) void podium._changePodiumStatus(userInfo, flag);
  }

  async function serveClass({ type, data }: ClassRequest): Promise<void> {
    if (type === 'ALLOW_ALTER_NICKNAME') await updateAlterNicknameSwitchStatus(data.newStatus);
    else if (type === 'UPDATE_NICKNAME') await updateNickname(data);
    else if (type === 'SYNC_CAROUSEL_STATE') await changeSettings(data);
    else if (type === 'EXPORT_USERS') await exportUsers();
    else if (type === 'REFRESH_USERS') {
      ipc.sendToTargetWindow(MEMBER_LIST, 'REFRESH_USERS', await user.getOperateAuthUserList());
    } else if (type === 'GET_ONLINE_USERS_NUMBER') await countOnline();
  }

  async function exportUsers(): Promise<void> {
    try {
      const { file_url: address } = await user.exportUsers();
      // An answer without an address is treated like a failed request, so the user gets the same
      // toast for both.
      if (!address) throw new Error('The export has no file');
      ipc.openExternal(address);
    } catch (error) {
      leaveTrace(error);
      toast.error(requestText('exportFailed'));
    }
  }

  async function countOnline(): Promise<void> {
    try {
      ipc.sendToTargetWindow(MEMBER_LIST, 'GET_ONLINE_USERS_NUMBER', await user.getOnlineListNumber());
    } catch (error) {
      // The user sees no toast for this, and the window gets no number: the failure is only
      // reported.
      const report_content = `msg:获取在线人数失败,error:${failureText(error)}`;
      bigClassKpiReport({ api_msg: '【学员列表】在线人数', report_content });
    }
  }

  /** In the order of the presses; said again without an answer. Undefined: a later press counts. */
  const store = <Answer>(
    about: string,
    send: () => Promise<Answer>,
    findOut: () => Promise<Answer> = send,
  ): Promise<Answer | undefined> =>
    turnsOf(services).take(about, (isLatest) =>
      carryOut(send, findOut, tellSilence).catch((refusal) => {
        // A refusal matters only for the latest press on the same subject. If “on” is refused
        // after “off” has been pressed, the caller gets undefined and shows nothing, because the
        // result of “off” is still to come.
        if (isLatest()) throw refusal;
        return undefined;
      }),
    );

  async function updateAlterNicknameSwitchStatus(status: Flag): Promise<void> {
    const text = t(status ? 'c_allowAlterNickname' : 'c_forbitAlterNickname');
    // A function, not a value: the listener below may change the store while the request is under
    // way.
    const current = () => (self.getIsAllowAlterNickname ? 1 : 0);
    let noticesBefore = 0;
    const send = () => {
      // Noted anew at each sending, so that only later notices count. With 3 notices at the
      // sending, a fourth means that the room has been told.
      noticesBefore = switchNotices;
      return courseManage.updateAlterNicknameSwitchStatus(status);
    };
    /** The server's word to everybody counts: it may be newer than a late answer. */
    const isTold = () => switchNotices > noticesBefore;
    try {
      // After a request without an answer it is sent again, unless the room has already been told.
      // The empty object then stands for an answer, as undefined would mean that a later press
      // counts.
      const answer = await store('nickname switch', send, async () => (isTold() ? {} : send()));
      if (answer === undefined) return;
      // The members' list has shown the new state already.
      self.commit('setIsAllowAlterNickname', isTold() ? current() : status);
      // Asked for 1 while the room has since heard 0, the store stays at 0 and no success is
      // claimed.
      if (current() === status) toast.success(text);
    } catch (error) {
      leaveTrace(error);
      // The value itself doesn't change here; it is committed again because the members' list has
      // already moved on to the asked state.
      self.commit('setIsAllowAlterNickname', current());
      toast.error(t('c_toggleAlterNicknameSwitchFail', { x: text }));
    }
  }

  async function updateNickname(change: { userId: string; newNickname: string }): Promise<void> {
    if (!change.newNickname) {
      toast.warning(t('c_noEmptyNickname'));
      return;
    }
    try {
      // The user's id is part of the subject, so changes for two members don't wait for each other
      // or make each other outdated.
      const answer = await store(`nickname ${change.userId}`, () => courseManage.updateNickname(change));
      if (answer === undefined) return;
      // Code 7 may come with an answer as well as with a failure. Its text is shown if there is
      // one; an empty one gives way to the usual words.
      toast.success((answer.code === OWN_WORDS && answer.msg) || t('c_updateNicknameSuccess'));
    } catch (error) {
      const hasOwnWords = error instanceof HttpFailure && error.code === OWN_WORDS;
      toast.error(hasOwnWords ? error.msg : t('c_updateNicknameFail'));
    }
  }

  endWithScope(
    ipc.registerIpcEvent('user-module-update', (request: MemberRequest) => changeMember(request)),
    ipc.registerIpcEvent('global-module-update', (request: ClassRequest) => void serveClass(request)),
    quorvoTim.on('handle-update-nickname-switch', (newStatus) => {
      // Counted even if the state is the same as in the store: a request under way has to know
      // that the room was told.
      switchNotices += 1;
      if (newStatus !== self.getIsAllowAlterNickname) {
        self.commit('setIsAllowAlterNickname', newStatus ? 1 : 0);
      }
    }),
    quorvoTim.on('handle-update-nickname', (change) => {
      const { lesson_user_id: userId, new_nickname: newNickname } = change;
      useUsersModule().commit('setNickname', { userId, newNickname });
      // The own name is also held in the personal info and in the messaging profile, so both have
      // to follow.
      if (userId === self.getSelfUserId) {
        self.commit('setPersonalInfoNickname', newNickname);
        void quorvoTim.updateMyProfile({ user_name: newNickname });
      }
    }),
  );
}
