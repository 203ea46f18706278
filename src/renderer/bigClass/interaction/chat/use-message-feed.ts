import { onScopeDispose, watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import type { DiscussMessage } from '@classroom/chat';
import { ChatMessageStates, ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  findMember,
  isStudentMember,
  KEPT_LINES,
  useClassGlobalModule,
  usePersonalInfoModule,
  useStudentModule,
  useToolsModule,
  useUsersModule,
} from '@classroom/store';
import { useClassroom } from '../../page';
import { tellDiscussion, toDiscussMessage, type ChatMessage } from './chat-window';
import { useMissedMessages, type Written } from './use-missed-messages';

const BEAT_MS = 250;
/** More at once would block the discussion, which keeps no more than `KEPT_LINES` anyway. */
const MESSAGES_PER_BEAT = 20;
/** By then everything that was written during a break has come, also from a slow server. */
const CAUGHT_UP_MS = 10_000;

/** Passes the room's messages on to the discussion window, and counts those that nobody has seen yet. */
export function useMessageFeed(): void {
  const { quorvoMsg, quorvoTim } = useClassroom().services;
  const chat = useStudentModule();
  const tools = useToolsModule();
  const self = usePersonalInfoModule();
  let waiting: DiscussMessage[] = [];
  /** Authors of the messages that have arrived, by `realId`. */
  const heard = new Map<string, string>();
  /** Authors of the unread messages, by `realId`. */
  const unreadAuthors = new Map<string, string>();

  /** Runs only while messages wait. */
  let beat: ReturnType<typeof setTimeout> | undefined;
  function passOn(): void {
    waiting = waiting.slice(-KEPT_LINES);
    for (const payload of waiting.splice(0, MESSAGES_PER_BEAT)) {
      const { realId, userId } = payload;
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
        unreadAuthors.set(realId, userId);
        chat.commit('addUnReadComment', realId);
      }
    }
    beat = waiting.length > 0 ? setTimeout(passOn, BEAT_MS) : undefined;
    if (beat !== undefined) return;
    afterwards();
    afterwards = () => {};
  }
  let afterwards = () => {};
  /** Runs the task once nothing waits. */
  function whenPassedOn(task: () => void): void {
    if (beat === undefined) task();
    else afterwards = task;
  }

  /** Lines about who came and left stand between the messages. */
  watch(
    () => chat.userEnterTipsList.at(-1),
    (tip) => tip && chat.commit('pushAllMsgList', tip),
    // Several may come in one go.
    { flush: 'sync' },
  );

  function hear(message: DiscussMessage): void {
    heard.set(message.realId, message.userId);
    // The gateway passes on the author's record as it is: its state may be that of a failed first try.
    waiting.push({ ...message, state: ChatMessageStates.INITIAL });
    beat ??= setTimeout(passOn, BEAT_MS);
  }
  const receive = (message: ChatMessage) => hear(toDiscussMessage(message));

  function takeBack({ realId, userId }: Written): void {
    waiting = waiting.filter((one) => one.realId !== realId || one.userId !== userId);
    if ((unreadAuthors.get(realId) ?? userId) === userId) chat.commit('revokeMsg', { realId, userId });
  }

  useMissedMessages({ heard, hear, takeBack, whenPassedOn });

  const isOfStaff = ({ userId }: DiscussMessage) => {
    const author = findMember(useUsersModule().users, userId);
    return Boolean(author && !isStudentMember(author));
  };

  let connectedAt = 0;
  /** What was written during a break comes all at once, too. */
  const isFlood = () => waiting.length > MESSAGES_PER_BEAT && steadyNow() > connectedAt + CAUGHT_UP_MS;
  /** Muting everybody ends a flood at once, but never takes the teacher's own words. */
  watch(
    () => useClassGlobalModule().getIsGlobalForbidWords,
    (isMuted) => isMuted && isFlood() && (waiting = waiting.filter(isOfStaff)),
    { flush: 'sync' },
  );

  const subscriptions = [
    quorvoTim.on('connection', (isConnected) => (connectedAt = isConnected ? steadyNow() : Infinity)),
    quorvoMsg.on('getTextMsg', receive),
    quorvoMsg.on(`getCustomMsg-${Kinds.AT_REPLY_MSG}`, receive),
    quorvoMsg.on(`getCustomMsg-${Kinds.CANCEL_TEXT_MSG}`, ({ data, userId }) =>
      takeBack({ realId: data.realId, userId }),
    ),
  ];
  onScopeDispose(() => {
    clearTimeout(beat);
    subscriptions.forEach((stop) => stop());
  });
}
