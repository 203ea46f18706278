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

/** A message of the room as the discussion keeps it. What it carries was written by another client. */
export function toDiscussMessage(message: ChatMessage): DiscussMessage {
  if (message.type === Kinds.TEXT_MSG) return { ...message, content: escapeText(String(message.content)) };
  const { srcId, srcContent, srcUserName, srcUserId } = message.data;
  const content = escapeText(String(message.data.content ?? ''));
  const quote = srcId ? { srcId, srcContent, srcUserName, srcUserId } : {};
  return { ...message, data: { ...message.data, content }, content, ...quote };
}
