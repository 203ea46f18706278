import { steadyNow } from '@common/steady-time';
import type { MemberRecord } from '@common/records';
import { isStudentMember } from '../members';
import { useUsersModule } from '../shared/users';

/** Within this time the server has stored what the room was told. */
export const STORED_MS = 10_000;
const EVERYBODY = '';
const FORGOTTEN = 'forgotten';
type Listed = Pick<MemberRecord, 'user_id' | 'role' | 'is_assistant'>;

interface Change {
  at: number;
  /** Counts up: messages that have waited for something come in the same moment. */
  number: number;
}

/**
 * For each store: "field userId" → its last change. This log alone answers whether a field has changed too lately for
 * the members' list to know; what it has become stands in the store.
 */
const changes = new WeakMap<object, Map<string, Change>>();
let count = 0;
const changeNow = (): Change => ({ at: steadyNow(), number: ++count });
const keyOf = (userId: string, field: string) => `${field} ${userId}`;

function ownChanges(): Map<string, Change> {
  const store = useUsersModule();
  const own = changes.get(store) ?? new Map<string, Change>();
  changes.set(store, own);
  return own;
}

/** Without an id the change is about all students. */
export function noteChanges(userId: string | undefined, fields: readonly string[]): void {
  for (const field of fields) ownChanges().set(keyOf(userId ?? EVERYBODY, field), changeNow());
}

const isRecent = ({ at }: Change): boolean => steadyNow() - at < STORED_MS;

/** `askedAt`: when the list was asked for that may not know of the change. */
export function wasChangedLately(member: Listed, field: string, askedAt: number): boolean {
  const { user_id: userId } = member;
  const forgotten = ownChanges().get(keyOf(userId, FORGOTTEN));
  const from = forgotten && forgotten.at <= askedAt ? forgotten.number : 0;
  const isSince = (change: Change | undefined) =>
    change !== undefined && isRecent(change) && change.number > from;
  const forAll = isStudentMember(member) ? ownChanges().get(keyOf(EVERYBODY, field)) : undefined;
  return isSince(forAll) || isSince(ownChanges().get(keyOf(userId, field)));
}

/** The server knows better than what was said of the member until now. */
export function forgetChanges(userId: string): void {
  ownChanges().set(keyOf(userId, FORGOTTEN), changeNow());
}

/** Forgets what became of these fields before this time. */
export function forgetChangesBefore(time: number, userId: string, fields: readonly string[]): void {
  for (const key of fields.map((field) => keyOf(userId, field))) {
    if ((ownChanges().get(key)?.at ?? time) < time) ownChanges().delete(key);
  }
}

/** Came or left a moment ago: a list that was asked for before says otherwise. */
export function hasMovedLately(userId: string): boolean {
  const move = ownChanges().get(keyOf(userId, 'is_online'));
  return move !== undefined && isRecent(move);
}
