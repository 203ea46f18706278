/*
 * Takes a draft through checks, creation, display and upload to the message channel, and writes it
 * to the log once the channel reports success. `send` and `resend` both lead to `dispatch`, while
 * the outcome arrives later as an event that is matched to its line by `realId`. The `outgoing`
 * map joins the two halves: a message is put there before it is dispatched, success removes it,
 * and failure leaves it for `resend`.
 */
import { endWithScope } from '@foundation/utilities/end-with-scope';
import {
  contentOf,
  flatText,
  isPicture,
  itemsOf,
  type OutgoingChat,
  type SendRequest,
} from '@classroom/chat';
import { ChatMessageStates as States, ImCustomMsgKinds as Kinds, type RichChat } from '@classroom/constants';
import { useStudentModule, type DiscussMessage } from '@classroom/store';
import { useClassroom } from '../../page';
import { parseData, withData, type OutgoingMessage } from '../../services/messages/records';
import { tellDiscussion, toDiscussMessage, type ChatMessage } from './chat-window';
import { storedMessageId } from './stored-message-id';
import { uploadPictures } from './upload-pictures';
import { useSendChecks } from './use-send-checks';

/** Sends what is written in the discussion window, and follows each message until it is stored. */
export function useMessageSends() {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, quorvoCourseWare, message: chatLog, sensorsLogService } = services;
  const chat = useStudentModule();
  const { maySpeak, refusalOf } = useSendChecks();
  /** By `realId`, until they have gone out: a failed one can be sent again. */
  const outgoing = new Map<string, OutgoingMessage>();

  const setState = (realId: string, state: DiscussMessage['state'] & number) =>
    chat.commit('setMsgState', { realId, state });

  // Answers the window with `afterSubmitted` or `sendMsgFail`, except when the deadline has
  // passed: then it ends silently.
  async function send({ sendId, deadline, ...draft }: SendRequest): Promise<void> {
    const refusal = await refusalOf(draft);
    // Compared after the checks, since waiting for them may use up the time.
    if (!refusal && Date.now() > deadline) return;
    // A draft with forbidden words is still built, but only to give the window a failed line to
    // show; it never enters `outgoing`.
    const message = refusal && refusal !== 'sensitiveWord' ? undefined : create(draft);
    if (refusal || !message) {
      const content = message && { ...shownFormOf(message), state: States.FAILED, hasSensitiveWords: true };
      tellDiscussion('sendMsgFail', { sendId, type: refusal ?? 'failed', content });
      return;
    }
    // Does not wait for pictures to upload, so the writer is answered at once.
    enter(message);
    tellDiscussion('afterSubmitted', sendId);
    sensorsLogService.sentLog('ADM01004_send_IM_message');
  }

  // Plain text becomes a text message. A mention, a quote or a picture needs the custom kind:
  // "Hello" alone is text, "Hello" with one picture is not.
  function create({ allContent, atUserList, quote }: OutgoingChat): OutgoingMessage | undefined {
    const content = flatText(allContent);
    if (atUserList.length === 0 && !quote && !allContent.some(isPicture)) {
      return quorvoMsg.createTextMsg(content);
    }
    // `content` is the flat text, while `allContent` keeps the items as JSON, which
    // `uploadContent` reads back.
    const data = { content, atUserList, ...quote, allContent: JSON.stringify(allContent) };
    return quorvoMsg.createCustomMsg({ type: Kinds.AT_REPLY_MSG, data });
  }

  function enter(message: OutgoingMessage): void {
    outgoing.set(message.qvMsg.realId, message);
    chat.commit('pushNewDisMsg', { ...shownFormOf(message), state: States.MSG_IMAGE_SENDING_STATUS });
    // Need not be awaited: `dispatch` handles a failed upload itself.
    void dispatch(message);
  }

  async function dispatch(message: OutgoingMessage): Promise<void> {
    const { qvMsg } = message;
    if (qvMsg.type === Kinds.TEXT_MSG) {
      quorvoMsg.sentTextMsgUsingMessage(message);
      return;
    }
    try {
      await uploadContent(message);
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      // The message stays in `outgoing`, so a resend tries the upload again.
      setState(qvMsg.realId, States.IMAGE_FAILED);
      return;
    }
    quorvoMsg.sentCustomMsgUsingMessage(message);
  }

  /** A quoted message of one's own may still hold its pictures as data. */
  async function uploadContent({ qvMsg, txMsg }: OutgoingMessage): Promise<void> {
    // A parsed copy: changes to it count only once they are written back into the payloads below.
    const data = parseData(qvMsg) as unknown as RichChat;
    const upload = async (text: string) => {
      const items = itemsOf(text);
      return items.some(isPicture) ? JSON.stringify(await uploadPictures(items, quorvoCourseWare)) : text;
    };
    if (data.allContent) data.allContent = await upload(data.allContent);
    if (data.srcContent) data.srcContent = await upload(data.srcContent);
    const text = JSON.stringify(data);
    // Both records must carry the same text. They change only after all uploads succeeded, so a
    // failed try leaves the original data in place, and a later one finds addresses and uploads
    // nothing twice.
    for (const payload of [qvMsg.payload, txMsg.payload]) Object.assign(payload!, { data: text });
  }

  async function resend(record: DiscussMessage): Promise<void> {
    // Asks the store, because the state in the passed record may be outdated.
    const line = chat.discussMsgList.find(({ realId }) => realId === record.realId);
    // A second press finds the message on its way already.
    if (line && line.state !== States.FAILED && line.state !== States.IMAGE_FAILED) return;
    // Has to come before the wait for `maySpeak`: a second press during the check then sees a
    // message on its way and returns.
    setState(record.realId, States.MSG_IMAGE_SENDING_STATUS);
    chat.commit('moveToEnd', record.realId);
    // The author may have been muted since.
    if (!(await maySpeak())) {
      setState(record.realId, States.FAILED);
      return;
    }
    const message = outgoing.get(record.realId);
    if (message) {
      // The same object goes out again and keeps its `realId`; only `sendConut` starts over.
      message.sendConut = 0;
      void dispatch(message);
      return;
    }
    // The page was reloaded since, so the message itself is lost: a new one with the same content replaces it.
    const { srcId, srcUserId = '', srcUserName = '', srcContent = '' } = record;
    const again = create({
      allContent: contentOf(record),
      pureTextContent: '',
      atUserList: record.data?.atUserList ?? [],
      quote: srcId ? { srcId, srcUserId, srcUserName, srcContent } : undefined,
    });
    if (!again) {
      setState(record.realId, States.FAILED);
      return;
    }
    // The old line goes only once its replacement exists. Were it removed earlier, a failed
    // creation would lose the content.
    chat.commit('revokeMsg', record);
    enter(again);
  }

  // From here on the message cannot be sent again: it leaves `outgoing`, and its state is no
  // longer a failed one.
  function follow(message: ChatMessage): void {
    outgoing.delete(message.realId);
    setState(message.realId, States.SENT);
    const id = storedMessageId(message);
    const data = message.type === Kinds.TEXT_MSG ? undefined : message.data;
    const { srcId, srcContent, srcUserName, srcUserId, atUserList, allContent } = data ?? {};
    // A text message has no `allContent`, so its shown content is stored instead.
    const content = allContent ?? toDiscussMessage(message).content;
    // `contentType` is 2 as soon as one item is a picture, otherwise 0. If storing fails, the line
    // still counts as sent.
    chatLog
      .saveMessage({
        id,
        content,
        contentType: itemsOf(content).some(isPicture) ? 2 : 0,
        ...{ srcId, srcContent, srcUserName, srcUserId, atUserList },
      })
      .catch(ipc.logFailure);
  }
  // Without a `realId` there is no line to mark, so the event is ignored.
  const fail = ({ realId }: { realId?: string }) => void (realId && setState(realId, States.FAILED));

  endWithScope(
    quorvoMsg.on('sendTextSuccess', follow),
    quorvoMsg.on('sendTextFail', (message) => void (typeof message === 'object' && fail(message))),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.AT_REPLY_MSG}`, follow),
    quorvoMsg.on(`sendCustomFail-${Kinds.AT_REPLY_MSG}`, fail),
  );

  return { send, resend };
}

/**
 * A custom message carries its data as JSON in the payload, so it is parsed and attached before
 * conversion; a text message is converted as it is.
 */
const shownFormOf = ({ qvMsg }: OutgoingMessage): DiscussMessage =>
  toDiscussMessage(
    (qvMsg.type === Kinds.TEXT_MSG ? qvMsg : withData(qvMsg, parseData(qvMsg))) as ChatMessage,
  );
