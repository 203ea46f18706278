import { ChatKind } from '@common/live-messages';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { BlockedText, messageId, type ChatMessage, type ReplySource } from '../../services/chat/records';
import type { LiveServices } from '../../services/services-root';
import type { ChatRow } from '../chat/chat-row';
import { useChatStore } from '../chat/chat-store';
import type { Segment } from './segments';

const LONGEST_UPLOAD_MS = 30_000;
const PICTURE_TYPE = 'image/png';

const within = <Answer>(milliseconds: number, answer: Promise<Answer>): Promise<Answer> =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('The upload takes too long')), milliseconds);
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });

const pictures = (DownUrl: string) => [{ DownUrl }, { DownUrl }, { DownUrl }];

export const replySourceOf = (row: ChatRow): ReplySource => ({
  src_msg_content: row.picture ? JSON.stringify(pictures(row.picture.full)) : row.text,
  src_nick_name: row.name,
  src_wx_avatar: row.avatar,
  src_user_id: row.author,
  src_comment_id: row.id,
  src_type: row.type,
});

/**
 * What this teacher sends: it stands in the chat at once, and bears a mark until it has arrived. A text that the
 * word check refuses comes back by `giveBack`.
 */
export class Outbox {
  private readonly unsent = new Map<string, ChatMessage & { local?: string }>();
  private readonly chat = useChatStore();

  constructor(
    private readonly services: Pick<LiveServices, 'quorvoTim' | 'uploads'>,
    private readonly giveBack: (text: string) => void,
  ) {}

  /** The first text carries what it answers. */
  send(segments: readonly Segment[], isQuestion: boolean, repliesTo: ChatRow | undefined): void {
    let reply = repliesTo && replySourceOf(repliesTo);
    for (const segment of segments) {
      const comment_id = messageId();
      if (segment.kind === 'picture') {
        const content_type = ChatKind.picture;
        this.begin({ comment_id, content_type, content: pictures(segment.address), local: segment.address });
        continue;
      }
      this.begin({
        comment_id,
        content_type: ChatKind.text,
        content: segment.text,
        send_area: 0,
        type: isQuestion ? 1 : 0,
        explainCanShowMsg: true,
        is_reply: reply ?? null,
      });
      reply = undefined;
    }
  }

  sendAgain({ id }: ChatRow): void {
    const message = this.unsent.get(id);
    if (message) void this.deliver(id, message);
  }

  private begin(message: ChatMessage & { comment_id: string; local?: string }): void {
    const { local: _, ...shown } = message;
    this.services.quorvoTim.sendFakeMsg(shown);
    void this.deliver(message.comment_id, message);
  }

  private async deliver(id: string, message: ChatMessage & { local?: string }): Promise<void> {
    const setState = (state: ChatRow['state']) => {
      const row = this.chat.find(id);
      if (row) row.state = state;
    };
    const { local, ...given } = message;
    this.unsent.set(id, message);
    setState('sending');
    try {
      if (local) given.content = pictures(await this.upload(id, local));
      await this.services.quorvoTim.sendNormalIm(given, !local);
      setState(undefined);
      this.unsent.delete(id);
    } catch (error) {
      if (error instanceof BlockedText) this.takeBack(id, given, error);
      else {
        setState('failed');
        toast.error(t(local ? 'l_err_img_send_tip' : 'l_networkErrorTextFail'));
      }
    }
  }

  private takeBack(id: string, { content }: ChatMessage, { isShown }: BlockedText): void {
    this.unsent.delete(id);
    const row = this.chat.find(id);
    if (isShown && row) row.state = undefined;
    else {
      this.chat.remove(id);
      this.giveBack(String(content));
    }
  }

  private async upload(id: string, address: string): Promise<string> {
    if (!address.startsWith('blob:')) return address;
    const picture = await (await fetch(address)).blob();
    const type = picture.type || PICTURE_TYPE;
    const file = new File([picture], `${id}.${type.split('/')[1]}`, { type });
    return within(LONGEST_UPLOAD_MS, this.services.uploads.upload(file));
  }
}
