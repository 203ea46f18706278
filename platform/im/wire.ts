import type { ElementType, ImProfile, MessageOf } from './contract';

export { GroupTip, LARGEST_MESSAGE_BYTES, type ElementType, type ImProfile, type Payloads } from './contract';

/** Protocol between the IM client and its hub; `signalling` transports it. */

export const IM_PATH = '/local/im';
/** POST: the bytes of a file message, with the three headers below; answers `UploadedFile`. */
export const IM_FILES_PATH = '/local/im/files';
export const FILE_HEADERS = { app: 'x-im-app', user: 'x-im-user', signature: 'x-im-signature' } as const;

export interface UploadedFile {
  url: string;
}

/** Sender of notices and tips. Logins with this user id are refused. */
export const ADMINISTRATOR = 'administrator';

/** Without `elements`, which repeat the payload. */
export type WireMessage = { [Type in ElementType]: Omit<MessageOf<Type>, 'elements'> }[ElementType];

export interface ImRequests {
  login: { data: { appId: string; userId: string; userSig: string }; answer: ImProfile };
  logout: { data: undefined; answer: undefined };
  join: { data: { groupId: string }; answer: { already: boolean } };
  quit: { data: { groupId: string }; answer: undefined };
  send: { data: { message: WireMessage }; answer: { time: number } };
  profile: { data: Partial<Omit<ImProfile, 'userID'>>; answer: ImProfile };
}

/** Name of the push that carries a list of `WireMessage`. */
export const MESSAGES_EVENT = 'messages';

export const IM_ERROR_CODES = {
  /** Too many messages a second. */
  rateLimit: 10023,
  notInGroup: 10007,
  /** Muted, or not what this member may send. */
  notAllowed: 10017,
  badMessage: 20001,
  notLoggedIn: 2024,
  cannotRevoke: 20016,
  fileNotSent: 2255,
  payloadTooLarge: 80001,
} as const;
