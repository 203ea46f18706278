import { bigClassIpc } from '@classroom/bridge';
import { escapeText } from '@classroom/chat';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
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

function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === undefined || value === null ? '' : JSON.stringify(value);
}

/** A quote stands in the data of a rich message and nowhere else. */
const NO_QUOTE = { srcId: undefined, srcContent: undefined, srcUserName: undefined, srcUserId: undefined };

/** A message of the room as the discussion keeps it, with its texts made safe: another client wrote them. */
export function toDiscussMessage(message: ChatMessage): DiscussMessage {
  if (message.type === Kinds.TEXT_MSG) {
    return { ...message, ...NO_QUOTE, data: undefined, content: escapeText(textOf(message.content)) };
  }
  const { srcId, srcContent, srcUserName, srcUserId, allContent } = message.data;
  const content = escapeText(textOf(message.data.content));
  const data = { ...message.data, content, allContent: textOf(allContent) };
  const quote = srcId
    ? { srcId, srcContent: textOf(srcContent), srcUserName: textOf(srcUserName), srcUserId }
    : NO_QUOTE;
  return { ...message, data, content, ...quote };
}
