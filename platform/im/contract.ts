/**
 * Interface of an instant-messaging service. Our own client implements it; an adapter for a cloud's SDK
 * needs one more `ImClientFactory`. Names and spellings are those of the messages on the wire.
 *
 * Import values from this file rather than from the folder, which would load our client as well.
 */

/** UTF-8 bytes of a message's payload. Servers refuse longer ones with code 80001. */
export const LARGEST_MESSAGE_BYTES = 12 * 1024;
const LONGEST_BOARD_TEXT = 7000;
/** For the other fields of the payload and for characters that JSON escapes. */
const RESERVED_BYTES = 1024;

/** Whether a whiteboard's sync record, as JSON text, must be sent as a file message. */
export function needsFileMessage(record: string): boolean {
  const bytes = new TextEncoder().encode(record).length;
  return record.length > LONGEST_BOARD_TEXT || bytes > LARGEST_MESSAGE_BYTES - RESERVED_BYTES;
}

/** `operationType` of group tips. */
export const GroupTip = { joined: 1, left: 2 } as const;

export interface ImClientOptions {
  SDKAppID: number | string;
  /** Origin of the server behind the client: "http://127.0.0.1:1234". */
  server: string;
  /** Any number of groups can be joined in any case. */
  unlimitedAVChatRoom?: boolean;
}

export type ImClientFactory = (options: ImClientOptions) => ImClient;

export type ConversationType = 'CONV_GROUP' | 'CONV_C2C';
export type MessagePriority = 'MSG_PRIORITY_HIGH' | 'MSG_PRIORITY_NORMAL';
export type JoinStatus = 'JOIN_STATUS_SUCCESS' | 'JOIN_STATUS_ALREADY_IN_GROUP' | 'JOIN_STATUS_WAIT_APPROVAL';

export interface TextPayload {
  text: string;
}

export interface CustomPayload {
  data: string;
  description: string;
  extension: string;
}

export interface FilePayload {
  fileName: string;
  fileSize: number;
  /** "" until the file has gone up. */
  fileUrl: string;
}

export interface GroupTipPayload {
  /** One of `GroupTip`. */
  operationType: number;
  userIDList: string[];
}

/** Only the back end sends these. */
export interface GroupNoticePayload {
  userDefinedField: string;
}

export interface Payloads {
  TIMTextElem: TextPayload;
  TIMCustomElem: CustomPayload;
  TIMFileElem: FilePayload;
  TIMGroupTipElem: GroupTipPayload;
  TIMGroupSystemNoticeElem: GroupNoticePayload;
}
export type ElementType = keyof Payloads;

interface MessageBase {
  /**
   * Three parts joined by "-". Only the third may be read: it identifies the message at its sender and at
   * all receivers, from its creation on. The others differ from cloud to cloud.
   */
  ID: string;
  from: string;
  /** Group or user id. */
  to: string;
  nick: string;
  avatar: string;
  conversationType: ConversationType;
  priority: MessagePriority;
  /** Seconds. */
  time: number;
}

export type MessageOf<Type extends ElementType> = MessageBase & {
  type: Type;
  payload: Payloads[Type];
  /** One element whose content is the payload. */
  elements: { type: Type; content: Payloads[Type] }[];
};
export type ImMessage = { [Type in ElementType]: MessageOf<Type> }[ElementType];

export interface ImProfile {
  userID: string;
  nick: string;
  avatar: string;
  role: number;
}

/** Rejection of an operation; it may have more fields than `code`. */
export interface ImError {
  code: number;
  message: string;
}

export interface ImResult<Data> {
  code: 0;
  data: Data;
}

export interface ImEvents {
  /** After every successful login, always in a later turn than its answer. */
  SDK_READY: undefined;
  SDK_NOT_READY: undefined;
  /** Oldest first; never the client's own messages. */
  MESSAGE_RECEIVED: ImMessage[];
  /** The user has logged in elsewhere; nothing follows. */
  KICKED_OUT: undefined;
  /** A lasting failure; `SDK_READY` says that it is over. */
  ERROR: ImError;
  NET_STATE_CHANGE: { state: 'connected' | 'connecting' | 'disconnected' };
}
export type ImEventName = keyof ImEvents;
export interface ImEvent<Name extends ImEventName> {
  name: Name;
  data: ImEvents[Name];
}
export type ImHandler<Name extends ImEventName> = (event: ImEvent<Name>) => void;

interface MessageTarget {
  to: string;
  conversationType: ConversationType;
  priority?: MessagePriority;
}

export interface ImClient {
  /** Accepted for clouds that upload files through it. */
  registerPlugin(plugins: Record<string, unknown>): void;
  on<Name extends ImEventName>(name: Name, handler: ImHandler<Name>, context?: unknown): void;
  /** Takes the same three values. */
  off<Name extends ImEventName>(name: Name, handler: ImHandler<Name>, context?: unknown): void;

  /** For the profile ask `getMyProfile` after `SDK_READY`. */
  login(account: { userID: string; userSig: string }): Promise<ImResult<object>>;
  /** Leaves all groups. */
  logout(): Promise<ImResult<object>>;
  joinGroup(group: { groupID: string; type: 'GRP_AVCHATROOM' }): Promise<ImResult<{ status: JoinStatus }>>;
  quitGroup(groupID: string): Promise<ImResult<object>>;

  /* These three throw until the first `SDK_READY`; from then on they work until the logout, connected or not. */
  createTextMessage(message: MessageTarget & { payload: TextPayload }): MessageOf<'TIMTextElem'>;
  createCustomMessage(message: MessageTarget & { payload: CustomPayload }): MessageOf<'TIMCustomElem'>;
  /** The file goes up when the message is sent. */
  createFileMessage(
    message: MessageTarget & { payload: { file: File }; onProgress?: (fraction: number) => void },
  ): MessageOf<'TIMFileElem'>;
  sendMessage(message: ImMessage): Promise<ImResult<{ message: ImMessage }>>;
  /** Receivers get a message once, however often it is sent. */
  resendMessage(message: ImMessage): Promise<ImResult<{ message: ImMessage }>>;
  revokeMessage(message: ImMessage): Promise<ImResult<object>>;

  /** Only the given fields change. */
  updateMyProfile(changes: Partial<Omit<ImProfile, 'userID'>>): Promise<ImResult<ImProfile>>;
  getMyProfile(): Promise<ImResult<ImProfile>>;
}
