import type { Flag } from '@common/records';
import type { RichChat } from '../constants/class-messages';
import { ImCustomMsgKinds, type ChatMessageState, type LocalChatKinds } from '@common/class-message-kinds';

/** One chat message, as both the class and its discussion window keep it. */
export interface DiscussMessage {
  id: string;
  /** The part of the id that is the same at every client. */
  realId: string;
  userId: string;
  nick: string;
  avatar: string;
  type: typeof ImCustomMsgKinds.TEXT_MSG | typeof ImCustomMsgKinds.AT_REPLY_MSG;
  /** Text, or the JSON text of a list of texts and pictures. */
  content: string;
  state?: ChatMessageState;
  isRevoked?: boolean;
  toId?: string;
  hasSensitiveWords?: boolean;
  isSystemMessage?: boolean;
  data?: RichChat;
  srcId?: string;
  srcContent?: string;
  srcUserName?: string;
  srcUserId?: string;
  /** The message's number in the server's history. */
  interact_id?: number | string;
}

/** A message of the server's history: the quoted message stands under names of its own. */
export interface HistoryMessage extends Omit<DiscussMessage, 'type'> {
  src_msg_id?: string;
  src_msg_content?: string;
  src_user_name?: string;
  src_user_id?: string;
}

/** Lines between the messages. */
export type DiscussTip =
  /** `userIds`: who came or left. */
  | { type: typeof LocalChatKinds.MSG_ENTER_TIPS; text: string; id: number; userIds: string[] }
  | { type: typeof LocalChatKinds.MSG_WARN_TIPS; icon: string; content: string }
  | {
      type: typeof LocalChatKinds.FORBIDDEN_WORD_TIP;
      flag: Flag;
      userId: string;
      userName: string;
      isAll: boolean;
    }
  | { type: typeof LocalChatKinds.SENSITIVE_WORD_TIP; content: string };

export type ChatLine = DiscussMessage | DiscussTip;

export interface RaisedHand {
  userId: string;
  userName: string;
  /** Milliseconds. */
  time: number;
}

export function fromHistory(message: HistoryMessage): DiscussMessage {
  const { src_msg_id, src_msg_content, src_user_name, src_user_id, ...line } = message;
  return {
    ...line,
    type: ImCustomMsgKinds.TEXT_MSG,
    srcId: line.srcId || src_msg_id,
    srcContent: line.srcContent || src_msg_content,
    srcUserName: line.srcUserName || src_user_name,
    srcUserId: line.srcUserId || src_user_id,
  };
}
