import { onScopeDispose, ref } from 'vue';
import { ChatKind, RED_PACKET_NOTICES } from '@common/live-messages';
import { publicClassReport } from '@foundation/reports';
import { useLoad } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { discussionCommands, me, ownLive } from '../../services/api';
import { messageId } from '../../services/chat/records';
import { isOwn, useRoomModule } from '../../store';
import { isAnswer, isQuestion, rowOf, settle, textIn, type ChatRow } from './chat-row';
import { useChatStore } from './chat-store';
import { hearVoices } from './voice-player';

interface Reservations {
  list?: { comment_id: string; is_subscribe: number | string | boolean }[];
}

/** Of which announced lives this teacher is reminded. */
async function loadReservations(rows: readonly ChatRow[]): Promise<void> {
  const cards = rows.filter(({ kind }) => kind === ChatKind.livePreview);
  if (cards.length === 0) return;
  const { list } = await discussionCommands.getPreviewMsgData<Reservations>({
    comment_ids: cards.map(({ id }) => id),
    alive_ids: cards.map(({ more }) => textIn(more, 'preview_id')),
    app_id: ownLive().app_id,
    ...me(),
  });
  const { setReserved } = useChatStore();
  for (const { comment_id, is_subscribe } of list ?? [])
    setReserved(comment_id, Boolean(Number(is_subscribe)));
}

/** A red packet is told of once for everybody who takes from it, each time under its own id. */
const TAKEN_RED_PACKET = 103;
/** `type` of a question that has an answer. */
const ANSWERED = 2;

const PAGE_SIZE = 20;
const MISSED_PAGE_SIZE = 100;
const MOST_MISSED_PAGES = 10;
/** The server keeps a message a moment after it was heard, or later when its sender has a bad line. */
const MORE_LOOKS_MS = [3000, 30_000];

/** The server's words for a direction. */
const Order = { older: 0, newer: 1 } as const;

/** Cards and notices of the teaching side are not for viewers to send. */
const VIEWER_KINDS: readonly number[] = [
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
  (row.isShown && (row.isTeacher || VIEWER_KINDS.includes(row.kind)));

/** The server finds no page beside pictures and files. */
const UNFIT_ANCHORS: readonly number[] = [
  ChatKind.picture,
  ChatKind.file,
  ChatKind.audio,
  ChatKind.otherAudio,
  ChatKind.video,
  ChatKind.otherVideo,
];
const isAnchor = ({ state, kind }: ChatRow) => !state && !UNFIT_ANCHORS.includes(kind);

interface HistoryPage {
  msgs?: object[];
  finish?: boolean;
}

async function askPage(loadOrder: 0 | 1, comment_id: string, size = PAGE_SIZE) {
  const { msgs, finish } = await discussionCommands
    .getDiscussData<HistoryPage>({
      loadOrder,
      infoType: 2,
      comment_id,
      loadHistory: 0,
      size,
      alive_id: ownLive().alive_id,
      room_id: useRoomModule().roomInfo.group_id,
    })
    .catch((error: unknown) => {
      publicClassReport({ content: 'load_msg_fail', error });
      throw error;
    });
  const records = Array.isArray(msgs) ? msgs : [];
  const rows = records.flatMap((record) => rowOf(record, false) ?? []);
  return { rows, isEnd: Boolean(finish) || records.length === 0 };
}

/**
 * Fills the chat: what was said before, what is said now, and what was missed while the messages were cut off.
 * `onNews` hears of what has come for the chat or for the questions.
 */
export function useChatFeed(onNews: (row: ChatRow) => void) {
  const { ipc, services } = usePublicClass();
  const { quorvoTim } = services;
  const chat = useChatStore();
  const isAtStart = ref(false);
  const isLoaded = ref(false);

  const newest = useLoad(
    () => askPage(Order.newer, ''),
    ({ rows, isEnd }) => {
      // What has come meanwhile stays behind it.
      chat.addBefore(rows);
      loadReservations(rows).catch((error) => ipc.consoleLog(error, 'warn'));
      isAtStart.value = isEnd;
      isLoaded.value = true;
    },
  );
  const older = useLoad(
    () => askPage(Order.older, (chat.rows.find(isAnchor) ?? chat.rows[0])?.id ?? ''),
    ({ rows, isEnd }) => {
      chat.addBefore(rows);
      loadReservations(rows).catch((error) => ipc.consoleLog(error, 'warn'));
      isAtStart.value = isEnd;
    },
  );

  /** What stood there when the messages were cut off: only this can have been taken back unheard. */
  let heard: ReadonlySet<string> | undefined;
  const rowIds = () => new Set(chat.rows.map(({ id }) => id));

  /** The newest part of the history, back to something that was heard before. */
  async function loadMissed(before: ReadonlySet<string>, isStored: boolean): Promise<void> {
    const missed: ChatRow[] = [];
    let isAll = false;
    for (let page = 0; page < MOST_MISSED_PAGES; page += 1) {
      const anchor = missed.find(isAnchor) ?? missed[0];
      const order = anchor ? Order.older : Order.newer;
      const { rows, isEnd } = await askPage(order, anchor?.id ?? '', MISSED_PAGE_SIZE);
      missed.unshift(...rows);
      isAll = isEnd;
      if (isEnd || rows.some(({ id }) => before.has(id))) break;
    }
    chat.renew(missed, isStored ? before : new Set(), isAll);
  }

  const timers = new Set<ReturnType<typeof setTimeout>>();
  function catchUp(): void {
    const before = heard ?? rowIds();
    heard = undefined;
    if (!isLoaded.value || before.size === 0) {
      void newest.load();
      return;
    }
    const look = (isStored: boolean) => loadMissed(before, isStored).catch(() => (heard ??= before));
    void look(false);
    for (const pause of MORE_LOOKS_MS) timers.add(setTimeout(() => void look(true), pause));
  }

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

  /** A message on its way, or one that the server keeps back. */
  function takeOwn(record: object): void {
    const row = rowOf(record, true);
    if (!row) return;
    const known = chat.find(row.id);
    if (known) known.blockedWords = row.blockedWords;
    else {
      row.state = row.blockedWords ? undefined : 'sending';
      chat.add([row]);
    }
  }

  const remove = ({ comment_id, user_id }: { comment_id: string; user_id: string }) =>
    chat.takeBack(comment_id, String(user_id));

  const subscriptions = [
    quorvoTim.on('tim_sdk_not_ready', () => (heard ??= rowIds())),
    quorvoTim.on('txIm-enter-room', catchUp),
    quorvoTim.on('get_content_msg', take),
    quorvoTim.on('get_fake_msg', takeOwn),
    quorvoTim.on('cancel_mine_msg', remove),
    quorvoTim.on('delete_user_info', (record) => isOwn(record.user_id) || remove(record)),
    quorvoTim.on('update_msg_type', ({ comment_id, type }) => {
      const row = chat.find(comment_id);
      if (!row || row.type === type) return;
      row.type = type;
      if (isQuestion(row)) onNews(row);
    }),
  ];
  onScopeDispose(() => {
    subscriptions.forEach((end) => end());
    timers.forEach(clearTimeout);
  });
  void newest.load();

  return { newest, older, isAtStart, isLoaded };
}

export type ChatFeed = ReturnType<typeof useChatFeed>;
