import { useIntervalFn } from '@vueuse/core';
import { onScopeDispose, reactive, ref } from 'vue';
import {
  BUBBLE_KINDS,
  ChatKind,
  type LiveChatRecord,
  type LiveSystemRecords,
  type PictureContent,
} from '@common/live-messages';
import { decodeTextRecord } from '@common/text-record';
import { announce } from '@foundation/utilities/announce';
import { createImClient, type ImMessage } from '@platform/im';
import { ADMINISTRATOR } from '@platform/im/wire';
import type { LiveConnection } from '../live-connection';
import {
  MOST_KEPT_RECORDS,
  VIEWER_PICTURES_PATH,
  VIEWER_TOKEN_HEADER,
  type KeptRecord,
  type ViewerEntry,
} from '../wire';
import { t, type ViewerText } from '../texts';
import { lineOf, withKept, type TalkLine } from './lines';

const MOST_LINES = 300;
const LOGIN_RETRY_MS = 3000;
/** What was said while this viewer entered is kept a moment later. */
const SECOND_LOOK_MS = 3000;
/** Teachers have a second road for their words: what took only that one is found in what was kept. */
const NEXT_LOOK_MS = 15_000;

/** By the status of the answer. */
const PICTURE_PROBLEMS: Record<number, ViewerText> = { 400: 'badPicture', 429: 'tooManyPictures' };

const newId = () => crypto.randomUUID().replaceAll('-', '');

/** The discussion of a live: messages of the viewers' group, and what was said before. */
export function useTalk({ ask, state }: LiveConnection, { account, viewer, token }: ViewerEntry) {
  const lines = ref<TalkLine[]>([]);
  const client = createImClient({ SDKAppID: account.app_id, server: location.origin });
  const timers = new Set<ReturnType<typeof setTimeout>>();
  const later = (milliseconds: number, action: () => void) => timers.add(setTimeout(action, milliseconds));

  function add(line: TalkLine): void {
    if (lines.value.some(({ id }) => id === line.id)) return;
    lines.value.push(line);
    if (lines.value.length > MOST_LINES) lines.value.shift();
  }

  /** What stood here when the messages were cut off: only this can have been taken back unheard. */
  let heard = new Set<string>();

  /** A history that is on its way may still have these. */
  const takenBack = new Set<string>();

  async function readHistory(isComplete = false): Promise<void> {
    const records = (await ask('history').catch(() => undefined)) as KeptRecord[] | undefined;
    if (!records) return;
    const kept = records.flatMap((record) => lineOf(record) ?? []).filter(({ id }) => !takenBack.has(id));
    const isAll = records.length < MOST_KEPT_RECORDS;
    lines.value = withKept(lines.value, kept, heard, isComplete, isAll);
  }

  const isTeaching = (sender: string) =>
    sender === ADMINISTRATOR || (state.value?.teachers.includes(sender) ?? false);

  function remove({ comment_id = '' }: { comment_id?: string }, sender: string): void {
    const line = lines.value.find(({ id }) => id === comment_id);
    if (!isTeaching(sender) && line?.author !== sender) return;
    takenBack.add(comment_id);
    lines.value = lines.value.filter((one) => one !== line);
  }
  const ACTIONS: {
    [Action in keyof LiveSystemRecords]?: (record: LiveSystemRecords[Action], sender: string) => void;
  } = {
    deleteMineMsg: remove,
    deleteUserInfo: remove,
    updateMsgType({ comment_id, type }, sender) {
      const line = lines.value.find(({ id }) => id === comment_id);
      if (line && isTeaching(sender)) line.isQuestion = Number(type) > 0;
    },
  };

  function hear(message: ImMessage): void {
    if (message.to !== account.group_id || message.type !== 'TIMTextElem') return;
    const record: Record<string, any> | undefined = decodeTextRecord(message.payload.text);
    if (!record) return;
    const act =
      Object.hasOwn(ACTIONS, record.system_action) && ACTIONS[record.system_action as 'deleteMineMsg'];
    if (act) act(record as LiveSystemRecords['deleteMineMsg'], message.from);
    const line = BUBBLE_KINDS.includes(record.content_type) ? undefined : lineOf(record);
    if (!line) return;
    add(line);
    if (line.author !== viewer.user_id) announce(`${line.name}: ${line.text || t('otherKind')}`);
  }

  async function enter(): Promise<void> {
    await client.joinGroup({ groupID: account.group_id, type: 'GRP_AVCHATROOM' });
    await readHistory();
    later(SECOND_LOOK_MS, () => void readHistory(true));
  }

  const login = () => {
    client.login({ userID: viewer.user_id, userSig: account.sign }).catch(() => later(LOGIN_RETRY_MS, login));
  };
  client.on('MESSAGE_RECEIVED', ({ data }) => data.forEach(hear));
  client.on('SDK_NOT_READY', () => (heard = new Set(lines.value.map(({ id }) => id))));
  client.on('SDK_READY', () => {
    enter().catch(() => later(LOGIN_RETRY_MS, login));
  });
  login();
  void readHistory();
  useIntervalFn(readHistory, NEXT_LOOK_MS);
  onScopeDispose(() => {
    timers.forEach(clearTimeout);
    void client.logout();
  });

  async function send(content_type: number, msg_content: unknown, type: 0 | 1): Promise<void> {
    const record: LiveChatRecord = {
      msg_content,
      content_type,
      msg_tag: newId(),
      more_info: '',
      explainCanShowMsg: '',
      src_msg_content: '',
      src_nick_name: '',
      src_user_id: '',
      src_comment_id: '',
      src_type: 0,
      type,
      is_show: 1,
      show_type: 0,
      app_id: account.shop_id,
      alive_id: account.alive_id,
      user_id: viewer.user_id,
      user_type: 0,
      wx_avatar: viewer.avatar,
      wx_nickname: viewer.nickname,
      user_title: '',
      is_can_exceptional: 0,
      is_public: 0,
      comment_id: newId(),
    };
    const line = reactive<TalkLine>({ ...lineOf(record)!, state: 'sending' });
    add(line);
    await deliver(line, record);
  }

  const unsent = new Map<string, LiveChatRecord>();
  async function deliver(line: TalkLine, record: LiveChatRecord): Promise<void> {
    line.state = 'sending';
    try {
      const message = client.createTextMessage({
        to: account.group_id,
        conversationType: 'CONV_GROUP',
        payload: { text: JSON.stringify(record) },
      });
      await client.sendMessage(message);
    } catch {
      line.state = 'failed';
      unsent.set(line.id, record);
      return;
    }
    unsent.delete(line.id);
    line.state = undefined;
  }

  return {
    lines,
    say: (text: string, isQuestion: boolean) => send(ChatKind.text, text, isQuestion ? 1 : 0),
    /** Rejects with the words for the viewer when the picture does not get there. */
    async sendPicture(file: File): Promise<void> {
      const response = await fetch(VIEWER_PICTURES_PATH, {
        method: 'POST',
        headers: { [VIEWER_TOKEN_HEADER]: token, 'content-type': 'application/octet-stream' },
        body: file,
      }).catch(() => undefined);
      if (!response?.ok) throw new Error(t(PICTURE_PROBLEMS[response?.status ?? 0] ?? 'failed'));
      const DownUrl: string = (await response.json()).url;
      await send(ChatKind.picture, [{ DownUrl }, { DownUrl }, { DownUrl }] satisfies PictureContent, 0);
    },
    sendAgain(line: TalkLine): void {
      const record = unsent.get(line.id);
      if (record) void deliver(line, record);
    },
  };
}

export type Talk = ReturnType<typeof useTalk>;
