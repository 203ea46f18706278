/*
 * Holds what outside tests have prepared for the audio/video rooms and carries out their requests.
 * Those arrive in answer: a GET reads members and journals, anything else prepares a refusal or
 * capture sources, or steers members who are present. The hub's side picks up what is prepared
 * through takeRefusal and welcome, and fills the journal through record.
 */
import type { AvMember } from './room';
import { push, type AvSession } from './room';
import type { SignallingHub } from '../signalling';

const LONGEST_JOURNAL = 2000;

/** Lets outside tests cause faults of the audio/video rooms and read their journal. */
export class AvTestHook {
  private readonly refused = new Set<string>();
  private readonly journal = new Map<string, string[]>();
  /** By user id; "" is everybody. */
  private readonly sources = new Map<string, object[]>();

  takeRefusal(userId: string): boolean {
    // delete also tells whether the id was there, so one prepared refusal fails exactly one entry.
    return this.refused.delete(userId);
  }

  /** Sends the prepared capture sources to members who enter later. */
  welcome(session: AvSession): void {
    const list = this.sources.get(session.state.userId) ?? this.sources.get('');
    if (list) push(session, 'sources', { list });
  }

  record(userId: string, calls: unknown): void {
    if (!Array.isArray(calls)) return;
    const before = this.journal.get(userId) ?? [];
    // The newest lines stay: 1990 old and 20 new ones make 2010, so the 10 oldest go.
    this.journal.set(userId, [...before, ...calls.map(String)].slice(-LONGEST_JOURNAL));
  }

  answer(hub: SignallingHub<AvMember>, method: string, body: any): unknown {
    const sessions = hub.sessions();
    if (method === 'GET') {
      const members = sessions.map(({ state: { room, userId, entry, role, published } }) => ({
        appId: room.appId,
        roomId: room.roomId,
        role,
        ...{ userId, entry, ...published },
      }));
      return { members, journal: Object.fromEntries(this.journal) };
    }

    const userId = String(body?.userId ?? '');
    const named = sessions.filter(({ state }) => !userId || state.userId === userId);
    // Refusals and sources can be prepared for users who are not in a room yet; the other requests
    // need somebody present.
    if (body?.do === 'refuse') this.refused.add(userId);
    else if (body?.do === 'sources') this.prepareSources(userId, body.list, named);
    else if (named.length === 0) throw new Error(`${userId || 'Nobody'} is not in a room`);
    else named.forEach((session) => steer(hub, session, body));
    return {};
  }

  private prepareSources(userId: string, list: object[] | undefined, present: AvSession[]): void {
    if (list) this.sources.set(userId, list);
    else this.sources.delete(userId);
    // Members already present hear of the change at once; null tells them that the prepared list
    // is withdrawn.
    present.forEach((session) => push(session, 'sources', { list: list ?? null }));
  }
}

function steer(hub: SignallingHub<AvMember>, session: AvSession, body: any): void {
  if (body.do === 'drop') hub.drop(session.key, Number(body.seconds ?? 0));
  else if (typeof body.event === 'string')
    push(session, 'raise', { event: body.event, args: body.args ?? [] });
  else throw new Error('Say what to do: an event, "drop", "sources" or "refuse"');
}
