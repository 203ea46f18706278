import { onScopeDispose, ref } from 'vue';
import type { DiscussMessage } from '@classroom/chat';
import { ChatMessageStates } from '@classroom/constants';
import { usePersonalInfoModule, useStudentModule } from '@classroom/store';
import { insist } from '@foundation/http';
import { useRecovery } from '@foundation/ui';
import { useClassroom } from '../../page';
import { loadMissedMessages, takenBack, type NewestHistory } from './missed-messages';

/** Within this time other members whose connection broke as well have stored their messages. */
const HISTORY_COMPLETE_MS = 15_000;

export type Written = Pick<DiscussMessage, 'realId' | 'userId'>;

interface Feed {
  /** Authors of the messages that have arrived, by `realId`. */
  heard: ReadonlyMap<string, string>;
  hear(message: DiscussMessage): void;
  takeBack(message: Written): void;
  whenPassedOn(task: () => void): void;
}

/** After a disconnect that was too long for the channels to repeat missed messages, the discussion follows the history. */
export function useMissedMessages({ heard, hear, takeBack, whenPassedOn }: Feed): void {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, message: chatLog } = services;
  const chat = useStudentModule();
  const self = usePersonalInfoModule();
  let hasEntered = false;
  /** Ids of the messages known when the room was left, until the missed ones are there. */
  let knownBefore: Set<string> | undefined;
  let completion: ReturnType<typeof setTimeout> | undefined;
  const hasFailed = ref(false);

  /** The store keeps the own messages, and the history. */
  const knownIds = (messages = chat.discussMsgList) =>
    new Set([...heard.keys(), ...messages.map(({ realId }) => realId)]);

  const isOwn = ({ userId }: Written) => userId === self.getSelfUserId;
  const isSent = ({ state = ChatMessageStates.SENT }: Pick<DiscussMessage, 'state'>) =>
    state === ChatMessageStates.SENT;
  /** An own message that is still on its way comes after those that are missed, or never. */
  const storedIds = () => knownIds(chat.discussMsgList.filter((one) => !isOwn(one) || isSent(one)));

  /** What was written here during the break stands after what the others had said by the time it went out. */
  const order = ({ stored }: NewestHistory) =>
    whenPassedOn(() => chat.commit('orderMessages', [...stored].reverse()));

  async function catchUp(): Promise<void> {
    const before = knownBefore ?? storedIds();
    knownBefore = undefined;
    try {
      const newest = await loadMissedMessages(chatLog, before);
      // Some of the missed messages have arrived by themselves, perhaps on the other channel.
      const known = knownIds();
      newest.missed.filter(({ realId }) => !known.has(realId)).forEach(hear);
      order(newest);
      hasFailed.value = false;
      clearTimeout(completion);
      completion = setTimeout(() => complete(before).catch(ipc.logFailure), HISTORY_COMPLETE_MS);
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      knownBefore = before;
      hasFailed.value = true;
    }
  }
  useRecovery(() => hasFailed.value, catchUp);

  /** Also removes the messages that their authors have recalled while this client was offline. */
  async function complete(before: ReadonlySet<string>): Promise<void> {
    const newest = await insist(() => loadMissedMessages(chatLog, before));
    order(newest);
    const came = [...heard].map(([realId, userId]) => ({ realId, userId }));
    for (const list of [came, chat.discussMsgList.filter((one) => !isOwn(one))]) {
      takenBack<Written>(
        list.filter(({ realId }) => before.has(realId)),
        newest,
      ).forEach(takeBack);
    }
  }

  const stopListening = quorvoMsg.on('txim-init', (entered) => {
    if (!hasEntered) hasEntered = entered;
    else if (entered) void catchUp();
    else knownBefore ??= storedIds();
  });
  onScopeDispose(() => {
    clearTimeout(completion);
    stopListening();
  });
}
