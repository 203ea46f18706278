/*
 * Turns messages of the room into the form that the discussion window keeps, and sends values to
 * that window. Plain texts and rich messages with mentions or a quote come out in one shape, with
 * the quote fields present in both. Since other clients fill in the fields, each text is converted
 * before it is used.
 */
import { bigClassIpc } from '@classroom/bridge';
import { escapeText } from '@classroom/chat';
import { ImCustomMsgKinds as Kinds, type RichChat } from '@classroom/constants';
import type { DiscussMessage } from '@classroom/store';
import type { ReceivedChannel, ReceivedMessages } from '@foundation/bridge/page-messages';
import type { CustomMessage, TextMessage } from '../../services/messages/records';

export type ChatMessage = TextMessage | CustomMessage<typeof Kinds.AT_REPLY_MSG>;

export function tellDiscussion<Channel extends ReceivedChannel>(
  channel: Channel,
  ...values: ReceivedMessages[Channel]
): void {
  bigClassIpc.sendToTargetWindow('bigClassInteraction', channel, ...values);
}

/**
 * Strings pass unchanged, null and undefined become '', and the rest becomes JSON: 5 gives '5' and
 * [1] gives '[1]'.
 */
function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === undefined || value === null ? '' : JSON.stringify(value);
}

/** A quote stands in the data of a rich message and nowhere else. */
const NO_QUOTE = { srcId: undefined, srcContent: undefined, srcUserName: undefined, srcUserId: undefined };

/**
 * The source id decides: without it the other quote fields are dropped, too.
 */
function quoteIn({ srcId, srcContent, srcUserName, srcUserId }: Partial<RichChat>) {
  if (!srcId) return NO_QUOTE;
  return {
    srcId: textOf(srcId),
    srcContent: textOf(srcContent),
    srcUserName: textOf(srcUserName),
    srcUserId: textOf(srcUserId),
  };
}

/**
 * A message of the room as the discussion keeps it. Another client wrote it: whatever it holds, its texts are safe
 * texts here.
 */
export function toDiscussMessage(message: ChatMessage): DiscussMessage {
  const base = { ...message, nick: textOf(message.nick), avatar: textOf(message.avatar) };
  if (message.type === Kinds.TEXT_MSG) {
    // NO_QUOTE stands after `base` so that it overrides quote fields a plain message may bring
    // along.
    return { ...base, ...NO_QUOTE, data: undefined, content: escapeText(textOf(message.content)) };
  }
  const { allContent, atUserList } = message.data;
  const content = escapeText(textOf(message.data.content));
  const quote = quoteIn(message.data);
  // Something other than a list counts as no mentions, and each entry becomes text.
  const mentioned = Array.isArray(atUserList) ? atUserList.map(textOf) : [];
  // Built from named fields, so anything else in the sender's data is not passed on in it.
  const data = { ...quote, content, allContent: textOf(allContent), atUserList: mentioned };
  return { ...base, type: message.type, data, content, ...quote };
}
