import { toRaw } from 'vue';
import type { Flag } from '@common/records';
import {
  ImCustomMsgKinds,
  LocalChatKinds,
  type ChatMessageState,
  type ImCustomMsgKind,
} from '@common/class-message-kinds';
import {
  fromHistory,
  type ChatLine,
  type DiscussMessage,
  type DiscussTip,
  type HistoryMessage,
  type RaisedHand,
} from '../../chat/records';
import { defineSharedStore, setter } from '../define-shared-store';
import { StoreModulePaths } from '../paths';

export const KEPT_LINES = 400;
const MOST_SHOWN = 99;

type EnterTip = Extract<DiscussTip, { type: 200 }>;

/** The chat and the raised hands. */
export const useStudentModule = defineSharedStore(StoreModulePaths.studentModule, {
  state: () => ({
    discussMsgList: [] as DiscussMessage[],
    handsUpList: [] as RaisedHand[],
    hasLoadOnlineList: false,
    /** `realId`s. */
    unReadCommentList: [] as string[],
    userEnterTips: [] as EnterTip[],
    /** Messages and the lines between them. */
    allMsgList: [] as ChatLine[],
  }),
  getters: {
    getDiscussMsgList: (state) => state.discussMsgList,
    getHandsUpList: (state) => state.handsUpList,
    getUnReadCommentCount: (state) => state.unReadCommentList.length,
    /** For a badge; "" while there is nothing to read. */
    unreadText: ({ unReadCommentList: { length } }) =>
      length > MOST_SHOWN ? `${MOST_SHOWN}+` : String(length || ''),
    userEnterTipsList: (state) => state.userEnterTips,
    getAllMsgList: (state) => state.allMsgList,
  },
  commits: {
    setHasLoadOnlineLine: setter('hasLoadOnlineList'),
    /** Newest first, as the server gives it. */
    getHistoryDisMsg(state, history: HistoryMessage[]) {
      putInFront(state, [...history].reverse());
    },
    getHasSortHistoryDisMsg(state, history: HistoryMessage[]) {
      putInFront(state, history);
    },
    /** The history may have brought a message before it arrives itself. */
    pushNewDisMsg(state, message: DiscussMessage) {
      if (toRaw(state.discussMsgList).some(({ realId }) => realId === message.realId)) return;
      state.discussMsgList.push(message);
      state.allMsgList.push(message);
    },
    /** As the server's history has them, oldest first. Lines that it doesn't have stay in their places. */
    orderMessages(state, realIds: string[]) {
      state.discussMsgList = inOrder(state.discussMsgList, realIds);
      state.allMsgList = inOrder(state.allMsgList, realIds);
    },
    /** A message that has failed is sent again: for everybody else it is the newest. */
    moveToEnd(state, realId: string) {
      state.discussMsgList = withLast(state.discussMsgList, realId);
      state.allMsgList = withLast(state.allMsgList, realId);
    },
    trimMsgLists(state) {
      state.discussMsgList = state.discussMsgList.slice(-KEPT_LINES);
      state.allMsgList = state.allMsgList.slice(-KEPT_LINES);
    },
    pushHandsUpList(state, hand: RaisedHand) {
      state.handsUpList.push(hand);
    },
    shiftHandsUpList(state) {
      state.handsUpList.shift();
    },
    /** Only the author can recall a message. */
    revokeMsg(state, { realId, userId }: { realId: string; userId: string }) {
      const lines = linesOf(state, realId);
      if (lines.some((line) => line.userId !== userId)) return;
      state.unReadCommentList = state.unReadCommentList.filter((id) => id !== realId);
      for (const message of lines) message.isRevoked = true;
    },
    addUnReadComment(state, realId: string) {
      state.unReadCommentList.push(realId);
    },
    resetUnReadCommentList(state) {
      state.unReadCommentList = [];
    },
    pushUserEnterTip(state, tip: Omit<EnterTip, 'type'>) {
      state.userEnterTips.push({ ...tip, type: LocalChatKinds.MSG_ENTER_TIPS });
    },
    pushAllMsgList(state, line: ChatLine) {
      if (isEnterTip(line)) dropOutdatedTip(state.allMsgList, line);
      state.allMsgList.push(line);
    },
    setMsgState(state, { realId, state: next }: { realId: string; state: ChatMessageState }) {
      for (const message of linesOf(state, realId)) message.state = next;
    },
    pushForbiddenMsgToList(
      state,
      {
        flag,
        type,
        userId,
        userName,
      }: { flag: Flag; type: ImCustomMsgKind; userId: string; userName: string },
    ) {
      const isAll = type === ImCustomMsgKinds.FORBIDDEN_WORD_ALL_MSG;
      state.allMsgList.push({ flag, type: LocalChatKinds.FORBIDDEN_WORD_TIP, userId, userName, isAll });
    },
  },
});

const isEnterTip = (line: ChatLine | undefined): line is EnterTip =>
  line?.type === LocalChatKinds.MSG_ENTER_TIPS;

/** Somebody with a bad connection comes and goes often: only the latest line about it is kept. */
function dropOutdatedTip(lines: ChatLine[], { userIds }: EnterTip): void {
  const raw = toRaw(lines);
  for (let index = raw.length - 1; isEnterTip(raw[index]); index--) {
    const earlier = raw[index] as EnterTip;
    if (earlier.userIds.every((id) => userIds.includes(id))) return void lines.splice(index, 1);
  }
}

type ChatLists = Pick<ReturnType<typeof useStudentModule.initialState>, 'discussMsgList' | 'allMsgList'>;

/** The message in both lists: in a sub-window's copy of the store these are two separate objects. */
function linesOf(state: ChatLists, realId: string): DiscussMessage[] {
  const found: DiscussMessage[] = [];
  for (const list of [state.discussMsgList, state.allMsgList]) {
    // The raw list is searched: looking at thousands of lines must not make each of them reactive.
    toRaw(list).forEach((line, index) => {
      if ('realId' in line && line.realId === realId) found.push(list[index] as DiscussMessage);
    });
  }
  return found;
}

function putInFront(state: ChatLists, history: HistoryMessage[]): void {
  const messages = history.map(fromHistory);
  state.discussMsgList = withOlder(state.discussMsgList, messages);
  state.allMsgList = withOlder(state.allMsgList, messages);
}

const realIdOf = (line: ChatLine) => ('realId' in line ? line.realId : undefined);

function inOrder<Line extends ChatLine>(list: Line[], realIds: readonly string[]): Line[] {
  const places = new Map<string | undefined, number>(realIds.map((realId, place) => [realId, place]));
  const placeOf = (line: Line) => places.get(realIdOf(line));
  const lines = toRaw(list);
  const stored = lines.filter((line) => placeOf(line) !== undefined);
  stored.sort((one, other) => placeOf(one)! - placeOf(other)!);
  return lines.map((line) => (placeOf(line) === undefined ? line : stored.shift()!));
}

function withLast<Line extends ChatLine>(list: Line[], realId: string): Line[] {
  const lines = toRaw(list);
  const isLast = (line: Line) => realIdOf(line) === realId;
  return [...lines.filter((line) => !isLast(line)), ...lines.filter(isLast)];
}

/** Adds what the list lacks: both are trimmed to one length, so the list that also holds tips has lost more. */
function withOlder<Line extends ChatLine>(list: Line[], messages: DiscussMessage[]) {
  const lines = toRaw(list);
  if (lines.length === 0) return [...messages];
  const known = new Set(lines.map((line) => 'realId' in line && line.realId));
  return [...messages.filter(({ realId }) => !known.has(realId)), ...lines];
}
