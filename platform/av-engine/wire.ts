/** Frames between the engine and its hub, carried by the signalling of all real-time layers. */

export const AV_PATH = '/local/av';

export type Flag = 0 | 1;
/** Kinds of tracks that a member can publish: sound, camera, shared screen. */
export type MediaKind = 'audio' | 'video' | 'sub';
export const MEDIA_KINDS: readonly MediaKind[] = ['audio', 'video', 'sub'];

export interface PublishedState extends Record<MediaKind, Flag> {
  /** The sound is stereo music, not speech. */
  music: Flag;
}

export interface MemberRecord extends PublishedState {
  userId: string;
  /** Counts up with every entry; connections belong to one entry. 0: a silent member without a client. */
  entry: number;
}

export interface EnterRequest {
  appId: number;
  roomId: number;
  userId: string;
  userSig: string;
  scene: number;
  role: number;
}

export interface EnterAnswer {
  entry: number;
  members: MemberRecord[];
  /** The hub keeps a journal of the engine's calls. */
  journal: boolean;
}

/** A receiver subscribes to a track of a publisher, or ends that. */
export interface Want {
  kind: MediaKind;
  on: boolean;
  small: boolean;
  /** Pixels across that the receiver shows; 0: unknown, the whole picture. */
  width: number;
}

export interface Signal {
  /** Number of the WebRTC connection, given by the side that offers it. */
  connection: number;
  description?: RTCSessionDescriptionInit;
  candidate?: RTCIceCandidateInit;
  /** The answering side asks for a new description, or for a whole new connection. */
  renew?: 'description' | 'connection';
}

/** For custom commands, which only members with the right to publish may send. */
export const COMMAND_LIMITS = { lowestId: 1, highestId: 10, bytes: 1024, perSecond: 30 } as const;

const encoder = new TextEncoder();

export const isAllowedCommand = (cmdId: unknown, text: unknown): boolean =>
  Number.isInteger(cmdId) &&
  Number(cmdId) >= COMMAND_LIMITS.lowestId &&
  Number(cmdId) <= COMMAND_LIMITS.highestId &&
  typeof text === 'string' &&
  encoder.encode(text).length <= COMMAND_LIMITS.bytes;

/** Allows `count` calls within any span of `spanMs`. */
export class RateLimit {
  private readonly times: number[] = [];

  constructor(
    private readonly count: number,
    private readonly spanMs: number,
  ) {}

  take(now = performance.now()): boolean {
    while (this.times.length > 0 && now - this.times[0]! >= this.spanMs) this.times.shift();
    if (this.times.length >= this.count) return false;
    this.times.push(now);
    return true;
  }
}

export interface CustomCommand {
  cmdId: number;
  text: string;
}

export interface AvRequests {
  exit: Record<string, never>;
  role: { role: number };
  state: PublishedState;
  want: Want & { to: string };
  signal: Signal & { to: string };
  command: CustomCommand;
  ping: Record<string, never>;
  journal: { calls: string[] };
}

export interface AvPushes {
  entered: MemberRecord;
  left: { userId: string; reason: number };
  state: PublishedState & { userId: string };
  want: Want & { from: string };
  signal: Signal & { from: string };
  command: CustomCommand & { userId: string; seq: number };
  removed: undefined;
  /** Test mode: the engine raises this event. */
  raise: { event: string; args: unknown[] };
  /** Test mode: replaces the list of capture sources; null takes it back. */
  sources: { list: object[] | null };
}

/** Error codes of refused requests. */
export const REFUSED_ENTRY = 60010;
export const REFUSED_STATE = 60011;
export const REFUSED_COMMAND = 60012;
