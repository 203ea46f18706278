/**
 * Protocol between a real-time client in a page and its hub: JSON frames over one WebSocket.
 *
 * Each connection begins with a handshake ("login", "enter"). A client that reconnects within `GRACE_MS`
 * resumes its session: pushes and answers that it has missed are sent again.
 */

export interface RequestFrame {
  /** Counts from 1 as long as the client lives. A request repeated with the same id runs once. */
  id: number;
  op: string;
  data?: unknown;
}

export type AnswerFrame =
  /**
   * Only a handshake's answer has `resumed`, `start`, the number before the session's first push, and `since`, the
   * hub's time of this client's login.
   */
  | { id: number; ok: true; data?: unknown; resumed?: boolean; start?: number; since?: number }
  | { id: number; ok: false; code: number; message: string };

export interface PushFrame {
  event: string;
  data?: unknown;
  /** Sequence number within the session; a tick has none. */
  n?: number;
}

/** Added by the signalling client to the data of each handshake. */
export interface GreetingFields {
  /** Random id: the same client resumes its session, another one of the same user replaces it. */
  client: string;
  /** A client that has been logged in before never replaces the session of a newer one. */
  returns: boolean;
  /** When it logged in, by the hub's clock: a hub that has been restarted knows no logins. */
  since?: number;
  /** Number of the last push received. */
  received: number;
}

export const TICK = 'tick';
/** Heartbeat interval of the hub. Pages cannot see WebSocket pings, so it is a push. */
export const TICK_MS = 5_000;
/** Without any frame for this long, the connection counts as lost. */
export const SILENCE_MS = 15_000;
/** Time to reconnect in before the session ends. */
export const GRACE_MS = 10_000;
/** Time-out of a request. */
export const ANSWER_MS = 10_000;

/** WebSocket close codes: a newer client has replaced this one; the client closed a silent connection. */
export const CLOSE_REPLACED = 4001;
export const CLOSE_SILENT = 4002;

export const ERROR_CODES = {
  /** No connection, or no answer in time. */
  noNetwork: 2801,
  /** A request before the handshake. */
  notGreeted: 6014,
  badRequest: 60001,
  serverFault: 60002,
  badSignature: 70001,
} as const;
