/*
 * Sends a viewer's messages to the group of the live and keeps those that have not arrived in
 * `unsent`, which belongs to the caller and outlives a session. Text and pictures both pass
 * through `send`, which builds the record and shows its line, and `deliver`, which transports it
 * and tracks the state. A repeated try goes straight to `deliver` with the kept record, so its
 * `comment_id` stays the same.
 */
import { reactive } from 'vue';
import { ChatKind, type LiveChatRecord, type PictureContent } from '@common/live-messages';
import type { ImClient } from '@platform/im';
import { t, type ViewerText } from '../texts';
import { VIEWER_PICTURES_PATH, VIEWER_TOKEN_HEADER, type ViewerEntry } from '../wire';
import { lineOf, type TalkLine, type Unsent } from './lines';

/** By the status of the answer. */
const PICTURE_PROBLEMS: Record<number, ViewerText> = { 400: 'badPicture', 429: 'tooManyPictures' };

const newId = () => crypto.randomUUID().replaceAll('-', '');

/** A viewer's messages stand in the talk at once; those that can't be sent wait there for another try. */
export function createSending(
  client: ImClient,
  { account, viewer, token }: ViewerEntry,
  unsent: Unsent,
  add: (line: TalkLine) => void,
) {
  for (const { line } of unsent.values()) add(line);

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
    // `lineOf` cannot give undefined here: the id is new, the kind is a number and `is_show` is 1.
    // The line is reactive because `deliver` changes `state` after the line has been handed to
    // `add`.
    const line = reactive<TalkLine>({ ...lineOf(record)!, state: 'sending' });
    add(line);
    await deliver(line, record);
  }

  async function deliver(line: TalkLine, record: LiveChatRecord): Promise<void> {
    line.state = 'sending';
    // Noted before the attempt, so that a session that begins meanwhile shows the message too.
    unsent.set(line.id, { line, record });
    try {
      const message = client.createTextMessage({
        to: account.group_id,
        conversationType: 'CONV_GROUP',
        payload: { text: JSON.stringify(record) },
      });
      await client.sendMessage(message);
    } catch {
      line.state = 'failed';
      return;
    }
    unsent.delete(line.id);
    line.state = undefined;
  }

  return {
    say: (text: string, isQuestion: boolean) => send(ChatKind.text, text, isQuestion ? 1 : 0),
    /** Rejects with the words for the viewer when the picture does not get there. */
    async sendPicture(file: File): Promise<void> {
      const response = await fetch(VIEWER_PICTURES_PATH, {
        method: 'POST',
        headers: { [VIEWER_TOKEN_HEADER]: token, 'content-type': 'application/octet-stream' },
        body: file,
      }).catch(() => undefined);
      // No answer at all counts as status 0 and reads `failed`, as a 500 does; 429 reads
      // `tooManyPictures`.
      if (!response?.ok) throw new Error(t(PICTURE_PROBLEMS[response?.status ?? 0] ?? 'failed'));
      const DownUrl: string = (await response.json()).url;
      // From here on a failure no longer rejects: `deliver` catches it and marks the line.
      await send(ChatKind.picture, [{ DownUrl }, { DownUrl }, { DownUrl }] satisfies PictureContent, 0);
    },
    sendAgain(line: TalkLine): void {
      const waiting = unsent.get(line.id);
      if (waiting) void deliver(waiting.line, waiting.record);
    },
  };
}
