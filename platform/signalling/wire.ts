/**
 * Frames between a real-time layer in a page and its hub: JSON texts over one WebSocket.
 *
 * A client greets once per connection ("login", "enter"). While it comes back in time it keeps its
 * session, and with it every push and every answer that the broken connection swallowed.
 */

export interface RequestFrame {
  /** Counts from 1 for the client's whole life; asked again under the same id, a request runs once. */
  id: number;
  op: string;
  data?: unknown;
}

export type AnswerFrame =
  /** `start`: the last number before the session's pushes. Both only answer a greeting. */
  | { id: number; ok: true; data?: unknown; resumed?: boolean; start?: number }
  | { id: number; ok: false; code: number; message: string };

export interface PushFrame {
  event: string;
  data?: unknown;
  /** Counts up by one within the session; a tick has none. */
  n?: number;
}

/** What the signalling client adds to the data of each greeting. */
export interface GreetingFields {
  /** Random id of the client: the same one comes back, another one takes the seat over. */
  client: string;
  /** By itself after a break: it takes the seat from nobody who has sat down meanwhile. */
  returns: boolean;
  /** Last push it has seen. */
  received: number;
}

export const TICK = 'tick';
/** A page cannot see WebSocket pings, so the hub says something this often. */
export const TICK_MS = 5_000;
/** No frame for this long: the connection is lost. */
export const SILENCE_MS = 15_000;
/** A broken connection keeps its session this long. */
export const GRACE_MS = 10_000;
/** No answer for this long: the request has failed. */
export const ANSWER_MS = 10_000;

/** WebSocket close codes: the seat was taken over; the client gave a silent connection up. */
export const CLOSE_REPLACED = 4001;
export const CLOSE_SILENT = 4002;

export const ERROR_CODES = {
  /** No connection, or no answer in time. */
  noNetwork: 2801,
  /** The greeting comes first. */
  notGreeted: 6014,
  badRequest: 60001,
  serverFault: 60002,
  badSignature: 70001,
} as const;
