import {
  MEDIA_KINDS,
  type AvPushes,
  type MemberRecord,
  type PublishedState,
  type RateLimit,
} from '../../av-engine/wire';
import type { PublishingRights } from './rights/may-publish';
import type { Session } from './signalling';

export interface AvMember {
  room: AvRoom;
  /** What the client sends; the record holds as much of it as the others may get. */
  published: PublishedState;
  record: MemberRecord;
  scene: number;
  role: number;
  commandRate: RateLimit;
}

export type AvSession = Session<AvMember>;

export const SILENT: PublishedState = { video: 0, audio: 0, sub: 0, music: 0 };

/** Teachers and guests of public classes; their rooms hold the whiteboard's own stream as well. */
const isPublicClassUser = (userId: string) => userId.startsWith('u_');

export function push<Event extends keyof AvPushes>(session: AvSession, event: Event, data: AvPushes[Event]) {
  session.push(event, data);
}

/** The members of one room and the pushes between them. */
export class AvRoom {
  readonly sessions = new Map<string, AvSession>();
  private commands = 0;
  private readonly whiteboard: MemberRecord;

  constructor(
    readonly appId: string,
    readonly roomId: string,
    private readonly rightsOf: (userId: string) => PublishingRights,
  ) {
    this.whiteboard = { userId: `tic_record_user_${appId}_${roomId}`, entry: 0, ...SILENT };
  }

  get key(): string {
    return `${this.appId}/${this.roomId}`;
  }

  get isEmpty(): boolean {
    return this.sessions.size === 0;
  }

  members(): MemberRecord[] {
    const records = [...this.sessions.values()].map(({ state }) => state.record);
    return this.hasWhiteboard() ? [...records, this.whiteboard] : records;
  }

  enter(session: AvSession): void {
    const { record } = session.state;
    const hadWhiteboard = this.hasWhiteboard();
    this.sessions.set(record.userId, session);
    this.tellOthers(record.userId, 'entered', record);
    if (!hadWhiteboard && this.hasWhiteboard()) this.tellOthers(record.userId, 'entered', this.whiteboard);
  }

  leave(session: AvSession, reason: number): void {
    const { userId } = session.state.record;
    const hadWhiteboard = this.hasWhiteboard();
    this.sessions.delete(userId);
    this.tellOthers(userId, 'left', { userId, reason });
    if (hadWhiteboard && !this.hasWhiteboard()) {
      this.tellOthers(userId, 'left', { userId: this.whiteboard.userId, reason: 0 });
    }
  }

  publish(session: AvSession, state: PublishedState): void {
    session.state.published = state;
    this.showPublished(session);
  }

  /** Whether the others get anything at all from this member. */
  takesFrom(userId: string): boolean {
    return Object.values(this.rightsOf(userId)).includes(true);
  }

  /** After a change of the members' rights: what one of them sends all along appears, or disappears. */
  followRights(): void {
    for (const session of this.sessions.values()) this.showPublished(session);
  }

  private showPublished({ state: { record, published } }: AvSession): void {
    const rights = this.rightsOf(record.userId);
    const shown = { ...published };
    for (const kind of MEDIA_KINDS) if (!rights[kind]) shown[kind] = 0;
    const names = [...MEDIA_KINDS, 'music'] as const;
    if (names.every((name) => shown[name] === record[name])) return;
    Object.assign(record, shown);
    this.tellOthers(record.userId, 'state', { userId: record.userId, ...shown });
  }

  command(from: string, cmdId: number, text: string): void {
    this.tellOthers(from, 'command', { userId: from, cmdId, seq: ++this.commands, text });
  }

  tellOthers<Event extends keyof AvPushes>(userId: string, event: Event, data: AvPushes[Event]): void {
    for (const session of this.sessions.values()) {
      if (session.state.record.userId !== userId) push(session, event, data);
    }
  }

  private hasWhiteboard(): boolean {
    return [...this.sessions.keys()].some(isPublicClassUser);
  }
}

/** Reads only the known fields of a client's published state. */
export function readPublishedState(data: any): PublishedState {
  const state = { ...SILENT, music: data.music ? 1 : 0 } satisfies PublishedState;
  const published: PublishedState = state;
  for (const kind of MEDIA_KINDS) published[kind] = data[kind] ? 1 : 0;
  return published;
}
