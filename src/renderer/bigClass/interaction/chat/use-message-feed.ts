import { onScopeDispose, watch } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  findMember,
  isStudentMember,
  useClassGlobalModule,
  usePersonalInfoModule,
  useStudentModule,
  useToolsModule,
  useUsersModule,
} from '@classroom/store';
import { useClassroom } from '../../page';
import { tellDiscussion, toDiscussMessage, type ChatMessage } from './chat-window';

const BEAT_MS = 250;
/**
 * Share of the queued messages that is sent per interval: a burst is spread over time instead of blocking the
 * window.
 */
const SHARE = 1 / 3;

/** Passes the room's messages on to the discussion window, and counts those that nobody has seen yet. */
export function useMessageFeed(): void {
  const { quorvoMsg } = useClassroom().services;
  const chat = useStudentModule();
  const tools = useToolsModule();
  const self = usePersonalInfoModule();
  let waiting: ChatMessage[] = [];
  /** Who wrote the unread messages, by `realId`. */
  const unreadAuthors = new Map<string, string>();

  function passOn(): void {
    for (const message of waiting.splice(0, Math.ceil(waiting.length * SHARE))) {
      const payload = toDiscussMessage(message);
      tellDiscussion('text-message-update', {
        commit: 'shareModules/studentModule/pushNewDisMsg',
        payload,
      });
      const { atUserList } = payload.data ?? {};
      if (Array.isArray(atUserList) && atUserList.includes(self.getSelfUserId)) {
        tellDiscussion('getAtReplyMsg', { message: payload });
      }
      if (tools.getCommentShow) unreadAuthors.clear();
      else {
        unreadAuthors.set(message.realId, message.userId);
        chat.commit('addUnReadComment', message.realId);
      }
    }
  }
  const timer = setInterval(passOn, BEAT_MS);

  /** Lines about who came and left stand between the messages. */
  watch(
    () => chat.userEnterTipsList.at(-1),
    (tip) => tip && chat.commit('pushAllMsgList', tip),
    // Several may come in one go.
    { flush: 'sync' },
  );

  const isOfStaff = ({ userId }: ChatMessage) => {
    const author = findMember(useUsersModule().users, userId);
    return Boolean(author && !isStudentMember(author));
  };
  /** Muting everybody ends a flood at once, but never takes the teacher's own words. */
  watch(
    () => useClassGlobalModule().getIsGlobalForbidWords,
    (isMuted) => isMuted && (waiting = waiting.filter(isOfStaff)),
    { flush: 'sync' },
  );

  const subscriptions = [
    quorvoMsg.on('getTextMsg', (message) => waiting.push(message)),
    quorvoMsg.on(`getCustomMsg-${Kinds.AT_REPLY_MSG}`, (message) => waiting.push(message)),
    quorvoMsg.on(`getCustomMsg-${Kinds.CANCEL_TEXT_MSG}`, ({ data, userId }) => {
      waiting = waiting.filter((one) => one.realId !== data.realId || one.userId !== userId);
      if ((unreadAuthors.get(data.realId) ?? userId) !== userId) return;
      chat.commit('revokeMsg', { realId: data.realId, userId });
    }),
  ];
  onScopeDispose(() => {
    clearInterval(timer);
    subscriptions.forEach((stop) => stop());
  });
}
