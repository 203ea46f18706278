import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import type { WireMessage } from '../im/wire';
import type { Rates } from './rates';
import type { RoomPresence } from './room-presence';
import type { World } from './world/world';

/** Interfaces between the server and its modules (areas of the HTTP interface, real-time hubs). */

/** A form value: everything arrives as text, lists and records nested as they were written. */
export type FieldValue = string | FieldValue[] | { [name: string]: FieldValue };
export type Fields = Record<string, FieldValue>;

export interface CloudRequest {
  /** Without the leading slash. */
  path: string;
  method: string;
  query: Record<string, string>;
  /** Body over query. */
  fields: Fields;
  /** Only what the caller itself sent: every query also carries common fields. */
  body: Fields;
  /** A field as text; "" when absent or no text. */
  text(name: string): string;
  number(name: string, fallback?: number): number;
  list(name: string): FieldValue[];
  record(name: string): Fields;
  token: string;
  /** `unionid` of the logged-in person; refuses with 401 without one. */
  unionid(): string;
  language: 'zh' | 'en';
}

/** Ends a request with its own code; `zh` and `en` are shown to the user. */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    readonly text: { zh: string; en: string },
    readonly data: unknown = {},
    readonly bizCode?: string | number,
  ) {
    super(text.en);
  }
}

/** Returns `data` of the envelope (or a promise of it), or throws a Refusal. */
export type RouteHandler = (request: CloudRequest) => unknown;
export type Routes = Record<string, RouteHandler>;

/** Answers a path by itself: pages, files, uploads. Returns false to leave it to the next. */
export type RawHandler = (
  request: IncomingMessage,
  response: ServerResponse,
  address: URL,
) => boolean | Promise<boolean>;

export interface SocketHub {
  /** "/local/im" */
  path: string;
  connect(socket: WebSocket, request: IncomingMessage): void;
  close(): void;
}

/** A hub whose own library accepts its WebSockets. */
export interface UpgradeHub extends Omit<SocketHub, 'connect'> {
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

export interface CloudArea {
  /** Path without the leading slash → handler. GET and POST are answered alike. */
  routes?: Routes;
  /** The same for reports, which change nothing in the world: it isn't stored after them. */
  reports?: Routes;
  raw?: RawHandler[];
  hubs?: (SocketHub | UpgradeHub)[];
  /** `/local/test/<name>`: answers only in test mode. Gets the parsed JSON body (POST) or nothing (GET). */
  testHooks?: Record<string, (method: string, body: any, address: URL) => unknown>;
  /** Given by the hub that carries the IM groups. */
  messenger?: RoomMessenger;
  close?(): void;
}

/**
 * The back end's own messages to IM groups; every member gets it, the asker included. `appId` is the one
 * that login signatures name (`SDKAPPID`), not the shop's.
 */
export interface RoomMessenger {
  notice(appId: string, groupId: string, userDefinedField: string): void;
  custom(
    appId: string,
    groupId: string,
    message: { extension: string; description: string; data: string; from?: string },
  ): void;
  text(appId: string, groupId: string, text: string): void;
  /** Announces a member without an IM connection. */
  joined(appId: string, groupId: string, userId: string): void;
  /** Passes a message from another channel on to the members of the group whom it hasn't reached. */
  complete(appId: string, message: WireMessage, isReached: (userId: string) => boolean): void;
  /** Members whose IM connection stands now. */
  onlineUsers(appId: string, groupId: string): string[];
  /** A member's last IM connection in that group has ended for good; `hasLeft`: on purpose. */
  onGone(listener: (appId: string, groupId: string, userId: string, hasLeft: boolean) => void): void;
}

/** Messages of members to a group, over IM or the gateway. */
export interface GroupTalk {
  /** For the hubs, once the others have the message. */
  passedOn(appId: string, message: WireMessage): void;
  /** A message that goes over both has two copies. */
  onMessage(listener: (appId: string, message: WireMessage) => void): void;
  /** Like `onMessage` for classes, whose gateway reaches members whom IM doesn't reach. */
  onSaid(listener: (appId: string, message: WireMessage) => void): void;
}

export interface Signatures {
  sign(appId: string, userId: string, seconds?: number): string;
  verify(appId: string, userId: string, signature: string): boolean;
  /** Whether somebody who has the signature made this: its end, a dot, and its SHA-256 digest in hex. */
  isProof(appId: string, userId: string, proof: string): boolean;
}

export interface CloudServices {
  world: World;
  signatures: Signatures;
  messenger: RoomMessenger & GroupTalk;
  /** By audio and video. */
  media: RoomPresence;
  /** By the message gateway. */
  gateway: RoomPresence;
  /** How much members may do, whichever way they take. */
  rates: Rates;
  /** Address under which clients reach the server: "http://127.0.0.1:1234". */
  origin(): string;
  dataFolder: string;
  /** Built worker program that reads documents; without it they are read in this thread. */
  documentReader?: string;
  /** Folder with the built page of a live's viewers. */
  viewerPage?: string;
  /** LibreOffice; found by itself when missing, "": none. */
  office?: string;
  testMode: boolean;
  log(level: 'info' | 'warn' | 'error', text: string): void;
}

export type AreaFactory = (services: CloudServices) => CloudArea;
