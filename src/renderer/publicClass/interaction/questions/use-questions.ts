import { ref, shallowReactive, watch, type Ref } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ChatKind } from '@common/live-messages';
import { useLoad } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { discussionCommands, ownLive } from '../../services/api';
import { isAnswer, rowOf, type ChatRow } from '../chat/chat-row';
import { useChatStore } from '../chat/chat-store';

/** Which of the questions the list shows; the server's numbers. */
export const QuestionKinds = { all: 0, open: 1, answered: 2 } as const;
export type QuestionKind = (typeof QuestionKinds)[keyof typeof QuestionKinds];

const PAGE_SIZE = 6;
const QUESTION = 1;

interface QuestionPage {
  questions?: object[];
  finish?: boolean;
}

async function askPage(type: QuestionKind, comment_id: string, size = PAGE_SIZE) {
  const answer = await discussionCommands.getQuestionsData<QuestionPage | null>({
    type,
    is_pc: 1,
    alive_id: ownLive().alive_id,
    comment_id,
    size,
  });
  const records = Array.isArray(answer?.questions) ? answer.questions : [];
  const rows = records.flatMap((record) => rowOf(record, false) ?? []);
  return { rows, isEnd: Boolean(answer?.finish) || records.length === 0 };
}

const isOpenQuestion = (row: ChatRow) => row.kind === ChatKind.text && row.type === QUESTION;

/** Questions of the viewers and their answers, oldest first. */
export function useQuestions(kind: Readonly<Ref<QuestionKind>>) {
  const { quorvoTim } = usePublicClass().services;
  const rows = shallowReactive<ChatRow[]>([]);
  /** Nothing is missing at its end: what comes new belongs there. */
  const isComplete = ref(false);
  const isLoaded = ref(false);
  /** Questions that have arrived since the list was asked for, which may not hold them yet. */
  let arrived: [row: ChatRow, isNew: boolean][] = [];
  /** Counts the lists: a later page belongs to one of them. */
  let list = 0;

  /** Questions behind the last loaded page come with a later one. */
  function insert(row: ChatRow, isNew: boolean): void {
    if (rows.some(({ id }) => id === row.id)) return;
    // The server's times are no measure for what has just come: this computer's clock may be another.
    const index = isNew ? rows.length : rows.findLastIndex(({ sentAt }) => sentAt <= row.sentAt) + 1;
    if (index < rows.length || isComplete.value) rows.splice(index, 0, row);
  }

  function remove(id: string): void {
    const index = rows.findIndex((row) => row.id === id);
    if (index >= 0) rows.splice(index, 1);
  }
  function takeBack({ comment_id, user_id }: { comment_id: string; user_id: string }): void {
    if (rows.some(({ id, author }) => id === comment_id && author === String(user_id))) remove(comment_id);
  }

  const first = useLoad(
    () => {
      arrived = [];
      list += 1;
      // As many as somebody has opened already: he reads on where he was.
      return askPage(kind.value, '', Math.max(PAGE_SIZE, rows.length));
    },
    (page) => {
      rows.splice(0, rows.length, ...page.rows);
      isComplete.value = page.isEnd;
      isLoaded.value = true;
      arrived.forEach(([row, isNew]) => place(row, isNew));
      arrived = [];
    },
  );
  const next = useLoad(
    async () => ({ of: list, ...(await askPage(kind.value, rows.at(-1)?.id ?? '')) }),
    (page) => {
      if (page.of !== list) return;
      page.rows.forEach((row) => rows.some(({ id }) => id === row.id) || rows.push(row));
      isComplete.value = page.isEnd;
    },
  );

  /** Where it belongs in the shown list, if it does. */
  function place(row: ChatRow, isNew: boolean): void {
    if (isAnswer(row)) {
      if (kind.value !== QuestionKinds.answered) remove(row.quote!.id);
      if (kind.value !== QuestionKinds.open) insert(row, isNew);
    } else if (isOpenQuestion(row) && kind.value !== QuestionKinds.answered) insert(row, isNew);
  }
  function take(row: ChatRow, isNew: boolean): void {
    if (!isAnswer(row) && !isOpenQuestion(row)) return;
    if (first.isLoading.value) arrived.push([row, isNew]);
    place(row, isNew);
  }

  endWithScope(
    quorvoTim.on('get_content_msg', (records) => {
      for (const record of records) {
        const row = rowOf(record, true);
        if (row?.isShown) take(row, true);
      }
    }),
    quorvoTim.on('cancel_mine_msg', takeBack),
    quorvoTim.on('delete_user_info', takeBack),
    quorvoTim.on('update_msg_type', ({ comment_id, type }) => {
      const row = useChatStore().find(comment_id);
      if (type !== QUESTION) remove(comment_id);
      else if (row) take(Object.assign(row, { type }), false);
      // Older than what the chat holds.
      else void first.load();
    }),
    quorvoTim.on('txIm-enter-room', () => void first.load()),
    quorvoTim.on('gateway_back', () => void first.load()),
  );

  watch(
    kind,
    () => {
      rows.length = 0;
      isLoaded.value = false;
      void first.load();
    },
    { immediate: true },
  );

  return { rows, first, next, isComplete, isLoaded };
}
