import { BUBBLE_KINDS, ChatKind, type LiveChatRecord, type LiveSystemRecord } from '@common/live-messages';
import type { RoomOptions } from '../room-options';

/** Whom an answer quotes. */
export interface ReplySource {
  src_msg_content: unknown;
  src_nick_name: string;
  src_wx_avatar: string;
  src_user_id: string;
  src_comment_id: string;
  src_type: number;
}

/** A message before it is sent. */
export interface ChatMessage {
  /** Text, or what the kind needs. */
  content: unknown;
  content_type: number;
  /** Callers that show the message at once know its id already. */
  comment_id?: string;
  more_info?: object;
  /** Of a text: 0 plain, 1 question. */
  type?: number;
  send_area?: number;
  is_show?: 0 | 1;
  is_reply?: ReplySource | null;
  explainCanShowMsg?: boolean;
}

export type ReceivedChat = LiveChatRecord;

/** Notices of the material library: 1 pictures, 2 files, 3 sound and films. */
export interface LibraryRecord {
  system_type: 1 | 2 | 3;
  system_action: string;
  [field: string]: unknown;
}
export type SystemRecord = LiveSystemRecord | LibraryRecord;

/** The word check keeps a text back. */
export class BlockedText extends Error {
  /** `words`: what is at fault, where the check tells it. */
  constructor(readonly words: readonly string[]) {
    super('The word check has refused this text');
  }
}

/** 32 hexadecimal digits. */
export const messageId = () => crypto.randomUUID().replaceAll('-', '');

export function toRecord(message: ChatMessage, room: RoomOptions, msg_tag = messageId()): LiveChatRecord {
  const isText = message.content_type === ChatKind.text;
  const reply = message.is_reply;
  return {
    msg_content: message.content,
    content_type: message.content_type,
    msg_tag,
    more_info: message.more_info ?? '',
    explainCanShowMsg: message.explainCanShowMsg ?? '',
    src_msg_content: reply?.src_msg_content ?? '',
    src_nick_name: reply?.src_nick_name ?? '',
    src_wx_avatar: reply?.src_wx_avatar,
    src_user_id: reply?.src_user_id ?? '',
    src_comment_id: reply?.src_comment_id ?? '',
    src_type: reply?.src_type ?? 0,
    type: isText ? (message.type ?? 0) : 0,
    is_show: message.is_show ?? room.isShow,
    show_type: isText ? message.send_area : 0,
    app_id: room.appId,
    alive_id: room.aliveId,
    user_id: room.userId,
    user_type: room.userType,
    wx_avatar: room.wxAvatar,
    wx_nickname: room.wxNickname,
    user_title: room.userTitle,
    is_can_exceptional: room.isCanExceptional,
    is_public: room.isPublic,
    comment_id: message.comment_id || messageId(),
  };
}

/** As the history keeps it; undefined for what is only shown for a moment. */
export function toHistory(record: LiveChatRecord, room: RoomOptions): Record<string, unknown> | undefined {
  if (BUBBLE_KINDS.includes(record.content_type)) return undefined;
  return {
    type: record.type,
    content_type: record.content_type,
    msg_content: record.msg_content,
    more_info: record.more_info,
    src_comment_id: record.src_comment_id,
    src_user_id: record.src_user_id,
    src_nick_name: record.src_nick_name,
    src_wx_avatar: record.src_wx_avatar,
    src_msg_content: record.src_msg_content,
    src_type: record.src_type,
    src_content_type: 0,
    msg_state: record.is_show ? 0 : 1,
    comment_id: record.comment_id,
    show_type: record.show_type,
    explainCanShowMsg: record.explainCanShowMsg,
    alive_id: room.aliveId,
    room_id: room.groupId,
    user_type: room.userType,
  };
}
