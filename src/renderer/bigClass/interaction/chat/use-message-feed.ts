import { onScopeDispose, ref, watch } from 'vue';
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
import { insist } from '@foundation/http';
import { useRecovery } from '@foundation/ui';
import { useClassroom } from '../../page';
import { tellDiscussion, toDiscussMessage, type ChatMessage } from './chat-window';
import { loadMissedMessages, takenBack } from './missed-messages';

const BEAT_MS = 250;
/** More at once would block the discussion, which keeps no more than `KEPT_LINES` anyway. */
const MESSAGES_PER_BEAT = 20;
/** Within this time other members whose connection broke as well have stored their messages. */
const HISTORY_COMPLETE_MS = 15_000;

type Written = Pick<DiscussMessage, 'realId' | 'userId'>;

/** Passes the room's messages on to the discussion window, and counts those that nobody has seen yet. */
export function useMessageFeed(): void {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, message: chatLog } = services;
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

  /** The store keeps the own messages, and the history. */
  const knownIds = () => new Set([...heard.keys(), ...chat.discussMsgList.map(({ realId }) => realId)]);
  let hasEntered = false;
  /** Ids of the messages known when the room was left, until the missed ones are there. */
  let knownBefore: Set<string> | undefined;
  const hasFailed = ref(false);

  function takeBack({ realId, userId }: Written): void {
    waiting = waiting.filter((one) => one.realId !== realId || one.userId !== userId);
    if ((unreadAuthors.get(realId) ?? userId) === userId) chat.commit('revokeMsg', { realId, userId });
  }

  let completion: ReturnType<typeof setTimeout> | undefined;

  /** Removes the messages that their authors have recalled while this client was offline. */
  async function dropTakenBack(before: ReadonlySet<string>): Promise<void> {
    const newest = await insist(() => loadMissedMessages(chatLog, before));
    const came = [...heard].map(([realId, userId]) => ({ realId, userId }));
    const others = chat.discussMsgList.filter(({ userId }) => userId !== self.getSelfUserId);
    for (const list of [came, others]) {
      takenBack<Written>(
        list.filter(({ realId }) => before.has(realId)),
        newest,
      ).forEach(takeBack);
    }
  }

  /** After a disconnect that was too long for the channels to repeat missed messages. */
  async function catchUp(): Promise<void> {
    const before = knownBefore ?? knownIds();
    knownBefore = undefined;
    try {
      const { missed } = await loadMissedMessages(chatLog, before);
      // Some of the missed messages have arrived by themselves, perhaps on the other channel.
      const known = knownIds();
      missed.filter(({ realId }) => !known.has(realId)).forEach(hear);
      hasFailed.value = false;
      clearTimeout(completion);
      const complete = () => dropTakenBack(before).catch(ipc.logFailure);
      completion = setTimeout(complete, HISTORY_COMPLETE_MS);
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      knownBefore = before;
      hasFailed.value = true;
    }
  }
  useRecovery(() => hasFailed.value, catchUp);

  const isOfStaff = ({ userId }: DiscussMessage) => {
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
    quorvoMsg.on('getTextMsg', receive),
    quorvoMsg.on(`getCustomMsg-${Kinds.AT_REPLY_MSG}`, receive),
    quorvoMsg.on('txim-init', (entered) => {
      if (!hasEntered) hasEntered = entered;
      else if (entered) void catchUp();
      else knownBefore ??= knownIds();
    }),
    quorvoMsg.on(`getCustomMsg-${Kinds.CANCEL_TEXT_MSG}`, ({ data, userId }) =>
      takeBack({ realId: data.realId, userId }),
    ),
  ];
  onScopeDispose(() => {
    clearTimeout(beat);
    clearTimeout(completion);
    subscriptions.forEach((stop) => stop());
  });
}
