/** Stored data of an older number is set aside. */
export const MODEL_VERSION = 1;

export interface Session {
  /** "" while a QR code waits for its confirmation. */
  unionid: string;
}

export interface WorldData {
  version: number;
  /** By the token's digest: the file holds no usable token. */
  sessions: Record<string, Session>;
}
