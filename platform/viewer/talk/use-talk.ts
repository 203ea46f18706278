/*
 * Keeps the lines of a live's talk from two sources, messages heard in the group and the history
 * asked from the platform, and merges them by id. After a login the client joins the group first
 * and then reads the history, so that what is said in between is still heard; a later second look
 * may also drop lines. Timed looks go on beside this. When the scope ends, the timers stop and the
 * client logs out.
 */
import { useIntervalFn } from '@vueuse/core';
import { onScopeDispose, ref } from 'vue';
import { BUBBLE_KINDS, type LiveSystemRecords } from '@common/live-messages';
import { decodeTextRecord } from '@common/text-record';
import { announce } from '@foundation/utilities/announce';
import { createImClient, type ImMessage } from '@platform/im';
import { ADMINISTRATOR } from '@platform/im/wire';
import type { LiveConnection } from '../live-connection';
import { MOST_KEPT_RECORDS, type KeptRecord, type ViewerEntry } from '../wire';
import { wordsOf } from './content';
import { lineOf, withKept, plainText, type TalkLine } from './lines';
import { createSending } from './sending';

const MOST_LINES = 300;
const LOGIN_RETRY_MS = 3000;
/** Messages sent during the entry are in the history a moment later. */
const SECOND_LOOK_MS = 3000;
/** Messages that reached the server by its gateway alone are only in the history. */
const NEXT_LOOK_MS = 15_000;

/** The discussion of a live: messages of the viewers' group, and what was said before. */
export function useTalk({ ask, state, unsent }: LiveConnection, entry: ViewerEntry) {
  const { account, viewer } = entry;
  const lines = ref<TalkLine[]>([]);
  const client = createImClient({ SDKAppID: account.app_id, server: location.origin });
  const timers = new Set<ReturnType<typeof setTimeout>>();
  const later = (milliseconds: number, action: () => void) => timers.add(setTimeout(action, milliseconds));

  function add(line: TalkLine): void {
    // The history may have brought a message before the group delivers it.
    if (lines.value.some(({ id }) => id === line.id)) return;
    lines.value.push(line);
    // The 301st line pushes out the oldest.
    if (lines.value.length > MOST_LINES) lines.value.shift();
  }

  /** Lines that came before the connection did, by the history as well: only these can have been taken back unheard. */
  let heard = new Set<string>();
  const noteHeard = () => (heard = new Set(lines.value.map(({ id }) => id)));

  /** A history that is on its way may still have these. */
  const takenBack = new Set<string>();
  /** A teacher may take back every message, a viewer only his own. */
  const isTakenBack = ({ id, author }: TalkLine) => takenBack.has(id) || takenBack.has(`${id} ${author}`);

  async function readHistory(isComplete = false): Promise<void> {
    const records = (await ask('history').catch(() => undefined)) as KeptRecord[] | undefined;
    if (!records) return;
    // Filtered after the answer has come, so that orders heard during the request count as well.
    const kept = records.flatMap((record) => lineOf(record) ?? []).filter((line) => !isTakenBack(line));
    // Counted before the filter: 59 records mean that the server has no older ones, 60 may be a
    // cut.
    const isAll = records.length < MOST_KEPT_RECORDS;
    lines.value = withKept(lines.value, kept, heard, isComplete, isAll);
  }

  const isTeaching = (sender: string) =>
    sender === ADMINISTRATOR || (state.value?.teachers.includes(sender) ?? false);

  function remove({ comment_id }: { comment_id?: string }, sender: string): void {
    const id = plainText(comment_id);
    // If u_2 takes back message m of u_1, `m u_2` is noted; the line is tested for `m` and `m
    // u_1`, and stays.
    takenBack.add(isTeaching(sender) ? id : `${id} ${sender}`);
    lines.value = lines.value.filter((line) => !isTakenBack(line));
  }
  const ACTIONS: {
    [Action in keyof LiveSystemRecords]?: (record: LiveSystemRecords[Action], sender: string) => void;
  } = {
    deleteMineMsg: remove,
    deleteUserInfo: remove,
    updateMsgType({ comment_id, type }, sender) {
      const line = lines.value.find(({ id }) => id === plainText(comment_id));
      if (line && isTeaching(sender)) line.isQuestion = Number(type) > 0;
    },
  };

  function hear(message: ImMessage): void {
    if (message.to !== account.group_id || message.type !== 'TIMTextElem') return;
    const record: Record<string, any> | undefined = decodeTextRecord(message.payload.text);
    if (!record) return;
    // The name comes from other members; `hasOwn` keeps one such as `constructor` from finding an
    // inherited function.
    const act =
      Object.hasOwn(ACTIONS, record.system_action) && ACTIONS[record.system_action as 'deleteMineMsg'];
    if (act) act(record as LiveSystemRecords['deleteMineMsg'], message.from);
    const line = BUBBLE_KINDS.includes(record.content_type) ? undefined : lineOf(record);
    if (!line) return;
    add(line);
    if (line.author !== viewer.user_id) announce(`${line.name}: ${wordsOf(line, viewer.user_id)}`);
  }

  async function enter(): Promise<void> {
    await client.joinGroup({ groupID: account.group_id, type: 'GRP_AVCHATROOM' });
    await readHistory();
    // Only this look may drop lines that were there before the connection and are absent from the
    // history.
    later(SECOND_LOOK_MS, () => void readHistory(true));
  }

  const login = () => {
    client.login({ userID: viewer.user_id, userSig: account.sign }).catch(() => later(LOGIN_RETRY_MS, login));
  };
  client.on('MESSAGE_RECEIVED', ({ data }) => data.forEach(hear));
  client.on('SDK_NOT_READY', noteHeard);
  client.on('SDK_READY', () => {
    // Must precede `enter`: lines heard after joining may not be in the history yet and must not
    // count as taken back.
    noteHeard();
    enter().catch(() => later(LOGIN_RETRY_MS, login));
  });
  login();
  // Does not wait for the login, so the talk can be read before the group is joined.
  void readHistory();
  // Called without an argument, so `isComplete` stays false and these looks drop no lines.
  useIntervalFn(readHistory, NEXT_LOOK_MS);
  onScopeDispose(() => {
    timers.forEach(clearTimeout);
    void client.logout();
  });

  return { lines, ...createSending(client, entry, unsent, add) };
}

export type Talk = ReturnType<typeof useTalk>;
