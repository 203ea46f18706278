/*
 * Keeps a journal of messages and a table of ordered failures, and carries out what tests ask for.
 * The function that answerer returns gives the journal for GET and otherwise runs the action named
 * in body.do on groups, sessions or the failure table. A "fail" order fills the table that
 * checkSend uses up, so it has to come before the message that it should hit.
 */
import { IM_ERROR_CODES, type WireMessage } from '../../../im/wire';
import type { RoomMessenger } from '../../contract';
import type { ImGroup, ImGroups, ImMember, ImSession } from './groups';
import { SignallingRefusal, type SignallingHub } from '../signalling';

const LONGEST_JOURNAL = 20_000;

/**
 * Objects become JSON, so a test may write a message's data as a plain object. For undefined
 * JSON.stringify returns undefined, which becomes an empty text.
 */
const asText = (value: unknown) => (typeof value === 'string' ? value : (JSON.stringify(value) ?? ''));

/** Lets outside tests read the messages of the IM hub and cause faults. */
export class ImTestHook {
  private journal: WireMessage[] = [];
  private readonly failures = new Map<string, { code: number; count: number }>();

  record(message: WireMessage): void {
    this.journal.push(message);
    // Entry 20,001 makes the oldest 2,000 go at once and leaves 18,001. Cutting in blocks spares
    // moving the whole array for each message once the journal is full.
    if (this.journal.length > LONGEST_JOURNAL) this.journal.splice(0, LONGEST_JOURNAL / 10);
  }

  /** Throws when a test has ordered this user's next message to fail. */
  checkSend(userId: string): void {
    const failure = this.failures.get(userId);
    if (!failure) return;
    // Counted down before throwing: with a count of 2, the first call leaves 1, the second removes
    // the entry and still throws, and the third passes.
    if (--failure.count <= 0) this.failures.delete(userId);
    throw new SignallingRefusal(failure.code, 'Refused by a test');
  }

  answerer(hub: SignallingHub<ImMember>, groups: ImGroups, messenger: RoomMessenger) {
    // Looks a group up by its id alone, so several may match; the action runs for each with that
    // group's own app id. Finding none is an error, or a misspelt id would look like success.
    const toGroup = (say: (group: ImGroup, body: any) => void) => (body: any) => {
      const found = groups.named(asText(body.groupId));
      if (!found.length) throw new Error(`Nobody is in group ${body.groupId}`);
      found.forEach((group) => say(group, body));
    };
    // The same for users: the action runs for each session that the user has open.
    const toUser = (act: (session: ImSession, body: any) => void) => (body: any) => {
      const found = hub.sessions().filter(({ state }) => state.userId === body.userId);
      if (!found.length) throw new Error(`${body.userId} is not logged in`);
      found.forEach((session) => act(session, body));
    };
    const actions: Record<string, (body: any) => void> = {
      notice: toGroup(({ appId, id }, body) => messenger.notice(appId, id, asText(body.userDefinedField))),
      text: toGroup(({ appId, id }, body) => messenger.text(appId, id, asText(body.text))),
      custom: toGroup(({ appId, id }, { extension, description, data, from }) =>
        messenger.custom(appId, id, {
          extension: asText(extension),
          description: asText(description),
          data: asText(data),
          from,
        }),
      ),
      drop: toUser((session, { seconds }) => hub.drop(session.key, Number(seconds) || 0)),
      kick: toUser((session) => hub.replace(session)),
      // A new order replaces the user's earlier one instead of adding to it. Without a usable code
      // it is the rate limit, without a usable count one message.
      fail: ({ userId, code, count }) =>
        void this.failures.set(asText(userId), {
          code: Number(code) || IM_ERROR_CODES.rateLimit,
          count: Number(count) || 1,
        }),
    };

    return (method: string, body: any): unknown => {
      if (method === 'GET') return this.journal;
      // A missing body or an unknown name leads to the error below, which lists the possible
      // actions.
      const action = Object.hasOwn(actions, asText(body?.do)) && actions[body.do];
      if (!action) throw new Error(`"do" is one of ${Object.keys(actions).join(', ')}`);
      action(body);
      return {};
    };
  }
}
