import type { Flag } from '@common/records';
import type { ChatMessageState, ImCustomMsgKinds, LocalChatKinds } from '../constants/im-messages';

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
  data?: {
    content: string;
    atUserList?: string[];
    srcId?: string;
    srcContent?: string;
    srcUserName?: string;
    srcUserId?: string;
    allContent?: string;
  };
  srcId?: string;
  srcContent?: string;
  srcUserName?: string;
  srcUserId?: string;
}

/** A message of the server's history: the quoted message stands under names of its own. */
export interface HistoryMessage extends Omit<DiscussMessage, 'type'> {
  interact_id?: number | string;
  src_msg_id?: string;
  src_msg_content?: string;
  src_user_name?: string;
  src_user_id?: string;
}

/** Lines between the messages. */
export type DiscussTip =
  | { type: typeof LocalChatKinds.MSG_ENTER_TIPS; text: string; id: number }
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

const QUOTE_FIELDS = {
  src_msg_id: 'srcId',
  src_msg_content: 'srcContent',
  src_user_name: 'srcUserName',
  src_user_id: 'srcUserId',
} as const;

export function fromHistory(message: HistoryMessage): DiscussMessage {
  const line: HistoryMessage = { ...message };
  for (const [name, field] of Object.entries(QUOTE_FIELDS) as [
    keyof typeof QUOTE_FIELDS,
    (typeof QUOTE_FIELDS)[keyof typeof QUOTE_FIELDS],
  ][]) {
    if (line[field] || line[name] === undefined) continue;
    line[field] = line[name];
    delete line[name];
  }
  return { ...line, type: 1 };
}
