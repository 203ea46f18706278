/*
 * Carries messages from the composer to the room and keeps the chat's rows in step with them.
 * `send` makes a message of each segment, shows its row and starts `deliver`, which uploads a
 * picture first and then sends. The row's state and the entry in `unsent` go together through
 * this: both are set before the first wait, and a failure leaves both for `sendAgain`. Rows are
 * looked up by id after each wait, since they may have gone meanwhile.
 */
import { shallowReactive } from 'vue';
import { ChatKind } from '@common/live-messages';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import {
  BlockedText,
  messageId,
  toRecord,
  type ChatMessage,
  type ReplySource,
} from '../../services/chat/records';
import type { LiveServices } from '../../services/services-root';
import { isQuestion, rowOf, webAddress, type ChatRow } from '../chat/chat-row';
import { useChatStore } from '../chat/chat-store';
import type { Segment } from './segments';

const LONGEST_UPLOAD_MS = 30_000;
const PICTURE_TYPE = 'image/png';

/**
 * Only the waiting ends after the time, not the upload itself. An answer that comes later has no
 * effect, since a promise settles once.
 */
const within = <Answer>(milliseconds: number, answer: Promise<Answer>): Promise<Answer> =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('The upload takes too long')), milliseconds);
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });

/**
 * A picture that fails to load gives false instead of an error, so `showStored` needs no catch.
 */
function loaded(address: string): Promise<boolean> {
  const picture = new Image();
  return new Promise((resolve) => {
    picture.onload = () => resolve(true);
    picture.onerror = () => resolve(false);
    picture.src = address;
  });
}

const pictures = (DownUrl: string) => [{ DownUrl }, { DownUrl }, { DownUrl }];

/** An answer to an answer belongs to the message that began it. */
function replySourceOf(row: ChatRow): ReplySource {
  // A question stands for itself, even if it has a quote.
  const { id, author, avatar } = (!isQuestion(row) && row.quote) || row;
  return {
    src_msg_content: row.picture ? JSON.stringify(pictures(row.picture.full)) : row.text,
    src_nick_name: row.name,
    src_wx_avatar: avatar,
    src_user_id: author,
    src_comment_id: id,
    src_type: row.type,
  };
}

/** A text with what it was to be. */
interface Refused {
  text: string;
  isQuestion: boolean;
  repliesTo: ChatRow | undefined;
}
/**
 * `local` is a picture's address before the upload. Texts have none, and that is how the two are
 * told apart.
 */
type Unsent = ChatMessage & { comment_id: string; local?: string; repliesTo?: ChatRow | undefined };

/**
 * This teacher's messages: each stands in the chat at once, and bears a mark until it has arrived. A text that the
 * word check refuses comes back by `giveBack`.
 */
export class Outbox {
  /**
   * A map keeps its order, also when an entry is set again, so the unsent texts stay in the order
   * of writing. Only adding, replacing and removing entries is watched, not changes inside a
   * message.
   */
  private readonly unsent = shallowReactive(new Map<string, Unsent>());
  private readonly chat = useChatStore();

  constructor(
    private readonly services: Pick<LiveServices, 'quorvoTim' | 'roomOptions' | 'uploads'>,
    private readonly giveBack: (refused: Refused) => void,
  ) {}

  /** Texts that have not arrived; may be watched. */
  get unsentTexts(): string[] {
    // A row without a state has arrived, even if its entry is still here; a row that has gone
    // doesn't count either.
    const isUnsent = ([id, { local }]: [string, Unsent]) => !local && this.chat.find(id)?.state;
    return [...this.unsent].filter(isUnsent).map(([, { content }]) => String(content));
  }

  /** The first text carries what it answers. */
  send(segments: readonly Segment[], isAsked: boolean, repliesTo: ChatRow | undefined): void {
    let answered = repliesTo;
    for (const segment of segments) {
      const comment_id = messageId();
      if (segment.kind === 'picture') {
        const content_type = ChatKind.picture;
        this.show({ comment_id, content_type, content: pictures(segment.address), local: segment.address });
        continue;
      }
      this.show({
        comment_id,
        content_type: ChatKind.text,
        content: segment.text,
        send_area: 0,
        type: isAsked ? 1 : 0,
        explainCanShowMsg: true,
        is_reply: answered ? replySourceOf(answered) : null,
        repliesTo: answered,
      });
      // Cleared after the first text, not the first segment: of a picture and two texts, the
      // second segment carries the reply.
      answered = undefined;
    }
  }

  sendAgain({ id }: ChatRow): void {
    // Once a message has arrived or been taken back, its entry is gone and a press does nothing.
    const message = this.unsent.get(id);
    if (message) this.begin(id, message);
  }

  private show(message: Unsent): void {
    // The row has to be there before `begin`, because `deliver` sets its state by looking it up.
    this.chat.add([rowOf(toRecord(message, this.services.roomOptions), true)!]);
    this.begin(message.comment_id, message);
  }

  private begin(id: string, message: Unsent): void {
    void this.services.quorvoTim.untilSent(this.deliver(id, message));
  }

  private async deliver(id: string, message: Unsent): Promise<void> {
    const setState = (state: ChatRow['state']) => {
      const row = this.chat.find(id);
      if (row) row.state = state;
    };
    const { local, ...given } = message;
    this.unsent.set(id, message);
    setState('sending');
    try {
      // The stored address isn't kept with the message, so a picture that is sent again is
      // uploaded again.
      const stored = local && (await this.upload(id, local));
      if (stored) given.content = pictures(stored);
      await this.services.quorvoTim.sendNormalIm(given, !local);
      setState(undefined);
      this.unsent.delete(id);
      if (stored) void this.showStored(id, local, webAddress(stored));
    } catch (error) {
      const row = this.chat.find(id);
      // A refusal by the word check counts first, whatever the row's state is.
      if (error instanceof BlockedText) this.takeBack(id, message, error);
      // The message has come back from the room meanwhile: only the answer to its sending was lost.
      else if (row && !row.state) this.unsent.delete(id);
      else {
        setState('failed');
        toast.error(t(local ? 'l_err_img_send_tip' : 'l_networkErrorTextFail'));
      }
    }
  }

  /** Once it can be seen, the chat needs the picture of this computer no more. */
  private async showStored(id: string, local: string, stored: string): Promise<void> {
    const isThere = await loaded(stored);
    const row = this.chat.find(id);
    // While the stored picture can't be seen, the row keeps the copy and its URL must stay valid.
    // If the row has gone, nothing shows the copy, and it is released without a look at `isThere`.
    if (row && !isThere) return;
    if (row) row.picture = { small: stored, full: stored };
    URL.revokeObjectURL(local);
  }

  private takeBack(id: string, { content, type, repliesTo }: Unsent, { words }: BlockedText): void {
    this.unsent.delete(id);
    const row = this.chat.find(id);
    // With words to name, the row stays and shows them: 'x' and 'y' become 'x、y'. Otherwise it
    // goes, and the text returns with what it answered, so that it can be written anew.
    if (words.length > 0 && row) {
      Object.assign(row, { state: undefined, blockedWords: words.join('、') });
    } else {
      this.chat.remove(id);
      this.giveBack({ text: String(content), isQuestion: type === 1, repliesTo });
    }
  }

  private async upload(id: string, address: string): Promise<string> {
    // Only object URLs have to be uploaded; any other address is sent as it is.
    if (!address.startsWith('blob:')) return address;
    const picture = await (await fetch(address)).blob();
    const type = picture.type || PICTURE_TYPE;
    // The ending comes from the type: `image/jpeg` gives a name that ends in `.jpeg`, and a blob
    // without a type becomes a `.png`.
    const file = new File([picture], `${id}.${type.split('/')[1]}`, { type });
    return within(LONGEST_UPLOAD_MS, this.services.uploads.upload(file));
  }
}
