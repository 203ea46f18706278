/*
 * Finds the person for a browser that enters. Both methods judge the token in the same way, so
 * whoever passes the queue without waiting also keeps person and token. Anybody else becomes a
 * guest with a new session.
 */
import { ANSWER_MS } from '../../../../signalling/wire';
import type { ViewerRequests } from '../../../../viewer/wire';
import type { CloudServices } from '../../../contract';
import type { Person } from '../../../world/model';
import { picture, studentName } from '../../../world/seed/people';
import { signUp } from '../../support/people';

/** Pages wait for an answer a little longer. */
const LONGEST_LINE_MS = ANSWER_MS - 2000;
const PREVIEW_NAME = '直播预览';

export type Entry = Partial<ViewerRequests['enter']>;

/** Identifies a browser's user: the person behind its token, or a new student. */
export function createGuestList({ world, rates, origin }: CloudServices) {
  // Gives undefined for a token that is missing, not text or without an owner.
  const personOf = ({ token }: Entry) =>
    typeof token === 'string' ? world.data.people[world.sessionOwner(token)] : undefined;
  return {
    turnOf: (data: Entry, address: string) =>
      personOf(data) ? 0 : rates.queue('newcomer', address, LONGEST_LINE_MS),
    identify(data: Entry): { person: Person; token: string } {
      const known = personOf(data);
      // A person was found, so the token is a string.
      if (known) return { person: known, token: data.token! };
      const number = world.nextId();
      const person = signUp(world, '', {
        nickname: data.preview === true ? PREVIEW_NAME : studentName(number),
        headimgurl: picture(origin(), 'avatar', `viewer${number}`),
        is_guest: 1,
      });
      // Replaces whatever token the browser sent, so the caller has to pass this one back.
      return { person, token: world.startSession(person.unionid) };
    },
  };
}
