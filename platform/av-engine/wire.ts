/** Frames between the engine and its hub, carried by the signalling of all real-time layers. */

export const AV_PATH = '/local/av';

export type Flag = 0 | 1;
/** What a member can publish: sound, camera, shared screen. */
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

/** A receiver asks a publisher for a track, or no longer needs it. */
export interface Want {
  kind: MediaKind;
  on: boolean;
  small: boolean;
  /** Pixels across that the receiver shows; 0: unknown, the whole picture. */
  width: number;
}

export interface Signal {
  /** Number of the connection at the side that offers. */
  connection: number;
  description?: RTCSessionDescriptionInit;
  candidate?: RTCIceCandidateInit;
  /** The answering side asks for a new description, or for a whole new connection. */
  renew?: 'description' | 'connection';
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
  sources: { list: unknown[] | null };
}

/** Answered to an entry or state that the hub does not accept. */
export const REFUSED_ENTRY = 60010;
export const REFUSED_STATE = 60011;
