import { ref } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ChatKind, RED_PACKET_NOTICES } from '@common/live-messages';
import { useLoad } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { messageId } from '../../services/chat/records';
import { isOwn } from '../../store';
import { isAnswer, isQuestion, rowOf, settle, type ChatRow } from './chat-row';
import { useChatStore } from './chat-store';
import { askNewest, askOlder } from './history-pages';
import { loadReservations } from './reservations';
import { useMissedRows } from './use-missed-rows';
import { hearVoices } from './voice-player';

/** A red packet is told of once for everybody who takes from it, each time under its own id. */
const TAKEN_RED_PACKET = 103;
/** `type` of a question that has an answer. */
const ANSWERED = 2;

/** Cards and notices of the teaching side are not for viewers to send. */
const SHOWN_FROM_VIEWERS: readonly number[] = [
  ChatKind.text,
  ChatKind.picture,
  ChatKind.voice,
  ChatKind.reward,
  ChatKind.position,
  ...RED_PACKET_NOTICES,
];
const mayStand = (row: ChatRow) =>
  row.isOwn ||
  row.kind === TAKEN_RED_PACKET ||
  (row.isShown && (row.isTeacher || SHOWN_FROM_VIEWERS.includes(row.kind)));

/**
 * Fills the chat: what was said before, what is said now, and what was missed while the messages were cut off.
 * `onNews` hears of what has come for the chat or for the questions.
 */
export function useChatFeed(onNews: (row: ChatRow) => void) {
  const { quorvoTim } = usePublicClass().services;
  const chat = useChatStore();
  const isLoaded = ref(false);

  const newest = useLoad(
    () => askNewest(),
    ({ rows, isEnd }) => {
      // Messages that have come meanwhile stay behind it.
      chat.addBefore(rows);
      void loadReservations(rows);
      chat.isAtStart = isEnd;
      isLoaded.value = true;
    },
  );
  const older = useLoad(
    async () => ({ first: chat.rows[0], ...(await askOlder(chat.rows)) }),
    ({ rows, isEnd, first }) => {
      // The list has made room meanwhile, and this page has lost its place.
      if (first !== chat.rows[0]) return;
      chat.addBefore(rows);
      void loadReservations(rows);
      chat.isAtStart = isEnd;
    },
  );

  function take(records: readonly object[]): void {
    const fresh: ChatRow[] = [];
    for (const record of records) {
      const row = rowOf(record, true);
      if (!row || !mayStand(row)) continue;
      const known = chat.find(row.id);
      if (known && row.kind === TAKEN_RED_PACKET) row.id = messageId();
      else if (known) {
        if (row.isOwn) settle(known, row);
        continue;
      }
      const answered = isAnswer(row) && chat.find(row.quote!.id);
      if (answered) answered.type = ANSWERED;
      fresh.push(row);
      if (row.isShown && !row.isOwn) onNews(row);
    }
    if (fresh.length === 0) return;
    chat.add(fresh);
    hearVoices(fresh);
  }

  const remove = ({ comment_id, user_id }: { comment_id: string; user_id: string }) =>
    chat.takeBack(comment_id, String(user_id));

  endWithScope(
    quorvoTim.on('txIm-enter-room', () => {
      if (newest.failure.value) void newest.load();
    }),
    quorvoTim.on('get_content_msg', take),
    quorvoTim.on('cancel_mine_msg', remove),
    quorvoTim.on('delete_user_info', (record) => isOwn(record.user_id) || remove(record)),
    quorvoTim.on('update_msg_type', ({ comment_id, type }) => {
      const row = chat.find(comment_id);
      if (!row || row.type === type) return;
      row.type = type;
      if (isQuestion(row)) onNews(row);
    }),
  );
  useMissedRows();
  void newest.load();

  return { newest, older, isLoaded };
}

export type ChatFeed = ReturnType<typeof useChatFeed>;
