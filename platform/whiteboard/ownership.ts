import type { BoardAction, SeenElements, SyncRecord } from './records';

/** A drawing's id names its owner, so that nobody can change or replace another's. */

const MARK_LENGTH = 6;

/** Hash of a user id (FNV-1a). */
function markOf(userId: string): string {
  let hash = 0x811c9dc5;
  for (let index = 0; index < userId.length; index += 1) {
    hash = Math.imul(hash ^ userId.charCodeAt(index), 0x01000193) >>> 0;
  }
  return hash.toString(36).padStart(MARK_LENGTH, '0').slice(-MARK_LENGTH);
}

/** Names one board object of a user, in the numbers of its records and the ids of its elements. */
export const newInstance = (userId: string) => `${crypto.randomUUID().slice(0, 8)}${markOf(userId)}`;

/** "instance.number" */
export function splitElementId(id: string): { instance: string; number: number } {
  const dot = id.lastIndexOf('.');
  return { instance: id.slice(0, dot), number: Number(id.slice(dot + 1)) || 0 };
}

/** Whether a member who cleared the board knew this element. */
export function covers(seen: SeenElements, id: string): boolean {
  const { instance, number } = splitElementId(id);
  return Object.hasOwn(seen, instance) && number <= seen[instance]!;
}

/** Students draw. Pages, files, music and clearing are the teaching side's. */
const DRAWING_ACTIONS = [2, 3, 4, 5, 6, 7, 8, 13];
export const isDrawing = (action: number): boolean => DRAWING_ACTIONS.includes(action);

function elementsOf(action: BoardAction): string[] {
  if ('els' in action) return action.els.map((entry) => (typeof entry === 'string' ? entry : entry.el));
  return 'el' in action ? [action.el] : [];
}

/** Address of the picture that a record puts on the board. */
export function pictureIn({ value }: SyncRecord): string | undefined {
  const [action] = value.actions;
  return action.action === 5 ? action.url : undefined;
}

/** Whether a valid record draws, and touches nothing but what this user has drawn. */
export function isOwnDrawing({ seq: [instance], value }: SyncRecord, userId: string): boolean {
  const mark = markOf(userId);
  const [action] = value.actions;
  const instances = elementsOf(action).map((id) => splitElementId(id).instance);
  return isDrawing(action.action) && [instance, ...instances].every((name) => name.endsWith(mark));
}
