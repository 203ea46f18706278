import { steadyNow } from '@common/steady-time';
import type { MemberRecord } from '@common/records';
import { isStudentMember } from '../members';
import { useUsersModule } from '../shared/users';

/** Within this time the server has stored what the room was told. */
export const STORED_MS = 10_000;
const EVERYBODY = '';
const FORGOTTEN = 'forgotten';
type Listed = Pick<MemberRecord, 'user_id' | 'role' | 'is_assistant'>;

/** For each store: "field userId" → when it was changed. */
const changes = new WeakMap<object, Map<string, number>>();
const keyOf = (userId: string, field: string) => `${field} ${userId}`;

function ownChanges(): Map<string, number> {
  const store = useUsersModule();
  const own = changes.get(store) ?? new Map<string, number>();
  changes.set(store, own);
  return own;
}

/** Without an id the change is about all students. */
export function noteChanges(userId: string | undefined, fields: readonly string[]): void {
  for (const field of fields) ownChanges().set(keyOf(userId ?? EVERYBODY, field), steadyNow());
}

export function wasChangedLately(member: Listed, field: string): boolean {
  const timeOf = (id: string, name: string) => ownChanges().get(keyOf(id, name)) ?? -Infinity;
  const { user_id: userId } = member;
  const forAll = isStudentMember(member) ? timeOf(EVERYBODY, field) : -Infinity;
  const changedAt = Math.max(timeOf(userId, field), forAll);
  return changedAt > timeOf(userId, FORGOTTEN) && steadyNow() - changedAt < STORED_MS;
}

/** The server knows better than what was said of the member until now. */
export function forgetChanges(userId: string): void {
  ownChanges().set(keyOf(userId, FORGOTTEN), steadyNow());
}

/** Forgets what became of these fields before this time. */
export function forgetChangesBefore(time: number, userId: string, fields: readonly string[]): void {
  for (const key of fields.map((field) => keyOf(userId, field))) {
    if (ownChanges().get(key)! < time) ownChanges().delete(key);
  }
}

/** Came or left a moment ago: a list that was asked for before says otherwise. */
export const hasMovedLately = (userId: string): boolean =>
  steadyNow() - (ownChanges().get(keyOf(userId, 'is_online')) ?? -Infinity) < STORED_MS;
