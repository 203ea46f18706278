/*
 * Sends and receives the messages that close a tool, and keeps in the tools store who opened it.
 * Closing sends the message and clears the opener at once; when the sending has succeeded, the
 * tool's record is deleted through the service. On receiving such a message, a staff member who
 * opened the tool is told who closed it, and the stored opener is cleared. The permission check
 * stands apart and hands its token to the caller.
 */
import {
  ImCustomMsgKinds as Kinds,
  ToolKindConstants as Tools,
  type ClassTool,
  type ToolKind,
} from '@classroom/constants';
import { useAnswerMachineModule, useToolsModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { failureText, leaveTrace } from '@foundation/http';
import { t, type TextKey } from '@foundation/language';
import { toast } from '@foundation/ui';
import { onePerClass } from '../one-per-class';
import { useClassroom } from '../page';
import type { ServicesRoot } from '../services/services-root';

const NAMES: Record<ClassTool | typeof Tools.COURSEWARE, TextKey> = {
  [Tools.RANK_LIST]: 'c_awardList',
  [Tools.RESPONDER]: 'c_responder',
  [Tools.RANDOM_SELECT]: 'c_randomSelector',
  [Tools.COURSEWARE]: 'c_courseware',
  [Tools.ANSWER_MACHINE]: 'c_question',
  [Tools.COUNTDOWN]: 'c_timer',
  [Tools.ATTENDANCE]: 'c_attendance',
};
const TEACHER_MARK = 'lt';

/** Decides who may open a tool, and tells its opener when another closes it. */
class ToolClosing {
  private readonly tools = useToolsModule();

  constructor(private readonly services: ServicesRoot) {
    const { quorvoMsg, ToolService } = services;
    // For courseware the closer becomes the new opener, which undoes the clearing in
    // `sendCloseToolMessage`; every other tool is left without one.
    quorvoMsg.on(`sendCustomSuccess-${Kinds.TOOL_CLOSE_MSG}`, ({ data: { toolType, closeUser } }) => {
      this.setOpener(toolType, toolType === Tools.COURSEWARE ? closeUser : '');
      void ToolService.deleteToolInfo(toolType).catch(leaveTrace);
    });
    quorvoMsg.on(`getCustomMsg-${Kinds.TOOL_CLOSE_MSG}`, ({ data, userId }) => {
      if (data.toolType === Tools.ANSWER_MACHINE) useAnswerMachineModule().finishAnswerMachine();
      const { user } = services;
      // The sender may not have known the opener and put himself there, so this user's own store
      // is asked as well. It has to be read before `setOpener` empties it below.
      const openers = [data.openUser, this.tools.getToolUsedKey(data.toolType) ?? ''];
      // Told only to staff who opened the tool, and not when the message is their own.
      if (openers.some((opener) => user.isSelf(opener)) && user.isStaff() && !user.isSelf(userId)) {
        toast.info(closeNotice(userId, data.toolType));
      }
      this.setOpener(data.toolType, '');
    });
  }

  private setOpener(key: ToolKind, value: string): void {
    this.tools.commit('setToolUsedKey', { key, value });
  }

  /** The token that opening and closing carry; nothing after a refusal, which the user has been told. */
  checkToolAuth = async (toolType: ToolKind): Promise<string | undefined> => {
    const { user_id } = this.services.user.getUserInfo('user_id');
    try {
      return (await this.services.ToolService.checkToolAuthWithoutRole(user_id!, toolType)).token;
    } catch (refusal) {
      // The refusal ends here: callers get undefined instead of an error and have to check for it.
      toast.error(failureText(refusal));
      return undefined;
    }
  };

  sendCloseToolMessage = (toolType: ToolKind): void => {
    const { user_id: closeUser = '' } = this.services.user.getUserInfo('user_id');
    // A member who has entered since the opening, the opener too, may not know whose tool it is.
    const openUser = this.tools.getToolUsedKey(toolType) || closeUser;
    const data = { closeUser, openUser, toolType };
    this.services.quorvoMsg.sentCustomMsg({ type: Kinds.TOOL_CLOSE_MSG, data });
    // Doesn't wait for the message to succeed, so a second closing right after it would name the
    // closer as opener.
    this.setOpener(toolType, '');
  };
}

/**
 * For an assistant named An who closes the timer, the Chinese text is "助教 An 关闭了 计时器". An id that
 * contains the teacher's mark gives the tutor's title without a name.
 */
function closeNotice(closerId: string, toolType: ToolKind): string {
  const name = findMember(useUsersModule().users, closerId)?.user_name ?? '';
  const closer = closerId.includes(TEACHER_MARK) ? t('tutor') : `${t('ta')} ${name}`;
  const action = toolType === Tools.COURSEWARE ? t('c_changed') : t('c_closed');
  // A tool without an entry in NAMES leaves the end empty, and `trim` takes away the space before
  // it.
  const tool = toolType in NAMES ? t(NAMES[toolType as keyof typeof NAMES]) : '';
  return `${closer} ${action} ${tool}`.trim();
}

/** Each closed tool is told of once, however many tools are open. */
const toolClosing = onePerClass((services: ServicesRoot) => new ToolClosing(services));

export const useToolClose = () => toolClosing(useClassroom().services);
