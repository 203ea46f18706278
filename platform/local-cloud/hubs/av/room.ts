import {
  MEDIA_KINDS,
  RateLimit,
  type AvPushes,
  type MediaKind,
  type MemberRecord,
  type PublishedState,
  type Want,
} from '../../../av-engine/wire';
import type { Kinds, MediaRights } from '../rights/media-rights';
import type { Session } from '../signalling';

/** Devices that are switched on and off, pictures whose size changes. */
const CHANGES_PER_SPAN = 20;
const CHANGE_SPAN_MS = 10_000;
const LATE_CHANGE_MS = 1000;

/** The others' pages follow each change; of a client that makes them all the time they get the latest now and then. */
export class ChangeNews {
  private readonly rate = new RateLimit(CHANGES_PER_SPAN, CHANGE_SPAN_MS);
  private late?: NodeJS.Timeout;

  follow(tell: () => void): void {
    if (this.rate.take()) return tell();
    this.late ??= setTimeout(() => {
      this.late = undefined;
      tell();
    }, LATE_CHANGE_MS).unref();
  }
}

/** Tracks that a client wants of a publisher, and those that the publisher has been asked for. */
interface Subscription {
  want: Want;
  told: string;
  news: ChangeNews;
}

export interface AvMember {
  room: AvRoom;
  userId: string;
  /** Counts up with every entry. */
  entry: number;
  rights: MediaRights;
  /** Tracks that the client sends; the others get those that the rights allow. */
  published: PublishedState;
  news: ChangeNews;
  /** Tracks of the others that this client has been told of, by user id. */
  known: Map<string, PublishedState>;
  /** By kind and publisher. */
  subscriptions: Map<string, Subscription>;
  scene: number;
  role: number;
  commandRate: RateLimit;
  /** Number of the latest connection with each member. */
  links: Map<string, unknown>;
}

export type AvSession = Session<AvMember>;

export const SILENT: PublishedState = { video: 0, audio: 0, sub: 0, music: 0 };

/** Teachers and guests of public classes; their rooms hold the whiteboard's own stream as well. */
const isPublicClassUser = (userId: string) => userId.startsWith('u_');

export function push<Event extends keyof AvPushes>(session: AvSession, event: Event, data: AvPushes[Event]) {
  session.push(event, data);
}

const sends = (kinds: Kinds) => MEDIA_KINDS.some((kind) => kinds[kind]);
const isSame = <State extends Kinds | PublishedState>(one: State, other: State) =>
  MEDIA_KINDS.every((kind) => one[kind] === other[kind]);

/** Tracks that one member gets of another. */
const kindsFor = ({ rights }: AvMember, publisher: AvMember): Kinds =>
  rights.looksOn ? publisher.rights.toViewers : publisher.rights.toMembers;

function stateFor(receiver: AvMember, publisher: AvMember): PublishedState {
  const kinds = kindsFor(receiver, publisher);
  const state = { ...publisher.published };
  for (const kind of MEDIA_KINDS) if (!kinds[kind]) state[kind] = 0;
  return state;
}

/** The members of one room and the pushes between them. */
export class AvRoom {
  readonly sessions = new Map<string, AvSession>();
  private commands = 0;
  private readonly whiteboard: MemberRecord;

  constructor(
    readonly appId: string,
    readonly roomId: string,
    readonly rightsNow: () => (userId: string) => MediaRights,
  ) {
    this.whiteboard = { userId: `tic_record_user_${appId}_${roomId}`, entry: 0, ...SILENT };
  }

  get key(): string {
    return `${this.appId}/${this.roomId}`;
  }

  get isEmpty(): boolean {
    return this.sessions.size === 0;
  }

  /** The others, as far as this client knows them. */
  membersFor({ state: { known } }: AvSession): MemberRecord[] {
    const records = [...known].flatMap(([userId, state]) => {
      const entry = this.sessions.get(userId)?.state.entry;
      return entry === undefined ? [] : [{ userId, entry, ...state }];
    });
    return this.hasWhiteboard() ? [...records, this.whiteboard] : records;
  }

  enter(session: AvSession): void {
    const { userId, known } = session.state;
    const hadWhiteboard = this.hasWhiteboard();
    this.sessions.set(userId, session);
    for (const other of this.othersOf(userId)) {
      // The newcomer gets them with the answer to his entry.
      if (hearsOf(session.state, other.state))
        known.set(other.state.userId, stateFor(session.state, other.state));
      this.tell(other, session);
    }
    if (!hadWhiteboard && this.hasWhiteboard()) this.tellOthers(userId, 'entered', this.whiteboard);
  }

  leave(session: AvSession, reason: number): void {
    const { userId } = session.state;
    const hadWhiteboard = this.hasWhiteboard();
    this.sessions.delete(userId);
    for (const other of this.sessions.values()) {
      const { known, subscriptions } = other.state;
      if (known.delete(userId)) push(other, 'left', { userId, reason });
      for (const kind of MEDIA_KINDS) subscriptions.delete(`${kind} ${userId}`);
    }
    if (hadWhiteboard && !this.hasWhiteboard()) {
      this.tellOthers(userId, 'left', { userId: this.whiteboard.userId, reason: 0 });
    }
  }

  publish(session: AvSession, state: PublishedState): void {
    session.state.published = state;
    session.state.news.follow(() => this.tellPublished(session));
  }

  private tellPublished(session: AvSession): void {
    if (session.ended) return;
    for (const other of this.othersOf(session.state.userId)) this.tell(other, session);
  }

  /** After a change of the members' rights: what one of them sends all along appears, or ends. */
  followRights(): void {
    const rightsOf = this.rightsNow();
    const changed = [...this.sessions.values()].filter(({ state }) => {
      const { looksOn, toMembers, toViewers } = state.rights;
      state.rights = rightsOf(state.userId);
      const isUnchanged =
        isSame(toMembers, state.rights.toMembers) && isSame(toViewers, state.rights.toViewers);
      return looksOn !== state.rights.looksOn || !isUnchanged;
    });
    for (const session of changed) {
      for (const other of this.othersOf(session.state.userId)) {
        this.tell(other, session);
        this.tell(session, other);
        this.passSubscriptions(other, session);
        this.passSubscriptions(session, other);
      }
    }
  }

  /** Publishers send whatever somebody wants of them, so they hear only of wants that are allowed. */
  want(session: AvSession, publisherId: string, want: Want): void {
    if (!this.peerOf(session, publisherId)) return;
    const { subscriptions } = session.state;
    const key = `${want.kind} ${publisherId}`;
    const { told = '', news = new ChangeNews() } = subscriptions.get(key) ?? {};
    subscriptions.set(key, { want, told, news });
    news.follow(() => {
      const publisher = this.peerOf(session, publisherId);
      if (publisher && !session.ended) this.passSubscription(session, publisher, want.kind);
    });
  }

  /** Another member whom this one knows. */
  peerOf({ state }: AvSession, userId: string): AvSession | undefined {
    return state.known.has(userId) ? this.sessions.get(userId) : undefined;
  }

  command({ state: { userId } }: AvSession, cmdId: number, text: string): void {
    const command = { userId, cmdId, seq: ++this.commands, text };
    for (const other of this.othersOf(userId)) {
      if (other.state.known.has(userId)) push(other, 'command', command);
    }
  }

  private tell(receiver: AvSession, member: AvSession): void {
    const { known } = receiver.state;
    const { userId, entry } = member.state;
    const before = known.get(userId);
    if (!before && !hearsOf(receiver.state, member.state)) return;
    const state = stateFor(receiver.state, member.state);
    known.set(userId, state);
    if (!before) push(receiver, 'entered', { userId, entry, ...state });
    else if (!isSame(before, state) || before.music !== state.music)
      push(receiver, 'state', { userId, ...state });
  }

  private passSubscriptions(receiver: AvSession, publisher: AvSession): void {
    for (const kind of MEDIA_KINDS) this.passSubscription(receiver, publisher, kind);
  }

  private passSubscription(receiver: AvSession, publisher: AvSession, kind: MediaKind): void {
    const subscription = receiver.state.subscriptions.get(`${kind} ${publisher.state.userId}`);
    if (!subscription) return;
    const { want, told } = subscription;
    const on = want.on && kindsFor(receiver.state, publisher.state)[kind];
    const text = JSON.stringify({ ...want, on });
    if (text === told || (!on && !told)) return;
    subscription.told = text;
    push(publisher, 'want', { from: receiver.state.userId, ...want, on });
  }

  private othersOf(userId: string): AvSession[] {
    return [...this.sessions.values()].filter(({ state }) => state.userId !== userId);
  }

  private tellOthers<Event extends keyof AvPushes>(
    userId: string,
    event: Event,
    data: AvPushes[Event],
  ): void {
    for (const other of this.othersOf(userId)) push(other, event, data);
  }

  private hasWhiteboard(): boolean {
    return [...this.sessions.keys()].some(isPublicClassUser);
  }
}

/** Viewers are told of members on stage, not of each other; members on stage are told of everybody. */
const hearsOf = ({ rights }: AvMember, member: AvMember): boolean =>
  !rights.looksOn || sends(rights.toMembers) || sends(member.rights.toViewers);

/** Reads only the known fields of a client's published state. */
export function readPublishedState(data: any): PublishedState {
  const state = { ...SILENT, music: data.music ? 1 : 0 } satisfies PublishedState;
  const published: PublishedState = state;
  for (const kind of MEDIA_KINDS) published[kind] = data[kind] ? 1 : 0;
  return published;
}
