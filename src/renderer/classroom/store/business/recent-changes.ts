import { useUsersModule } from '../shared/users';

/** Within this time the server has stored what the room was told. */
const STORED_MS = 10_000;
const EVERYBODY = '';

/** By store, so by client: when which field of whom was changed. */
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
  for (const field of fields) ownChanges().set(keyOf(userId ?? EVERYBODY, field), Date.now());
}

export function wasChangedLately(userId: string, field: string): boolean {
  const times = [userId, EVERYBODY].map((id) => ownChanges().get(keyOf(id, field)) ?? -Infinity);
  return Date.now() - Math.max(...times) < STORED_MS;
}

/** The server knows better from now on: of one member, or of all. */
export function forgetChanges(userId?: string): void {
  const own = ownChanges();
  for (const key of own.keys()) if (userId === undefined || key.endsWith(` ${userId}`)) own.delete(key);
}
