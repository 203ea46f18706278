/*
 * Reduces a whiteboard's records to those that still matter. withoutVoid first collects the
 * deleted files, the elements that are gone and the latest record of each subject, then filters
 * the list in one pass and keeps its order. joinParts stands apart from this and merges the parts
 * of one line. Stamps decide which record is later, not places in the list, and only the first
 * action of a record is looked at.
 */
import {
  covers,
  isLater,
  packPoints,
  subjectOf,
  unpackPoints,
  type BoardAction,
  type Stamp,
  type StoredRecord,
} from '../../whiteboard/wire';

type StrokePart = Extract<BoardAction, { action: 2 }>;

const stampOf = ({ seq: [instance], value: { clock } }: StoredRecord): Stamp => ({ clock, instance });
const elementOf = (action: BoardAction) => ('el' in action ? action.el : undefined);

/** The parts of one finished line as a single record. */
export function joinParts(parts: StoredRecord[]): StoredRecord {
  // A sorted copy, since the return below needs the order of parts itself, which must not be
  // empty. Given clocks 5, 7, 6, the points run 5, 6, 7; x and y come from 7, the other value
  // fields from 5, and outer fields such as seq from 6, the last one passed in.
  const inOrder = parts.toSorted((one, other) => one.value.clock - other.value.clock);
  const actions = inOrder.map(({ value }) => value.actions[0] as StrokePart);
  const { x, y } = actions.at(-1)!;
  const p = packPoints(actions.flatMap((part) => unpackPoints(part.p)));
  const whole: StrokePart = { ...actions[0]!, x, y, p, end: 1, whole: 1 };
  return { ...parts.at(-1)!, value: { ...inOrder[0]!.value, actions: [whole] } };
}

/** Files that have been deleted for good, with their boards. */
function deletedFiles(records: StoredRecord[]): Set<string> {
  const last = new Map<string, { stamp: Stamp; isDeletion: boolean }>();
  for (const record of records) {
    const [action] = record.value.actions;
    if (action.action !== 201 && action.action !== 202) continue;
    const stamp = stampOf(record);
    // The later of the two actions decides: a file with a 202 and a later 201 does not count as
    // deleted.
    if (isLater(stamp, last.get(action.fid)?.stamp)) {
      last.set(action.fid, { stamp, isDeletion: action.action === 202 });
    }
  }
  return new Set([...last].filter(([, { isDeletion }]) => isDeletion).map(([fid]) => fid));
}

/** Elements that are hidden, and sounds that are gone. Should one come back, the boards ask again. */
function goneElements(records: StoredRecord[]): Set<string> {
  // Both maps keep the latest stamp for each element, so any amount of hiding and showing comes
  // down to one comparison at the end.
  const hidden = new Map<string, Stamp>();
  const shown = new Map<string, Stamp>();
  const note = (changes: Map<string, Stamp>, id: string, stamp: Stamp) => {
    if (isLater(stamp, changes.get(id))) changes.set(id, stamp);
  };
  // Collected beforehand, because a clearing may stand anywhere in the list; what it has seen
  // tells which elements it covers.
  const clearings = records.filter(({ value }) => value.actions[0].action === 9);
  for (const record of records) {
    const stamp = stampOf(record);
    const [action] = record.value.actions;
    if (action.action === 7) for (const id of action.els) note(hidden, id, stamp);
    else if (action.action === 8) for (const id of action.els) note(shown, id, stamp);
    else if (action.action === 704) note(hidden, action.el, stamp);
    else if (action.action < 6 && 'el' in action) {
      for (const clearing of clearings) {
        const [clear] = clearing.value.actions as [Extract<BoardAction, { action: 9 }>];
        const isCleared = clearing.value.boardId === record.value.boardId && covers(clear.seen, action.el);
        if (isCleared) note(hidden, action.el, stampOf(clearing));
      }
    }
  }
  // Hidden at clock 10 and shown at 12, an element stays; hidden again at 15, it is gone.
  return new Set([...hidden].filter(([id, stamp]) => isLater(stamp, shown.get(id))).map(([id]) => id));
}

/** What a newcomer has to read: everything but what later records made void. */
export function withoutVoid(records: StoredRecord[]): StoredRecord[] {
  const files = deletedFiles(records);
  const gone = goneElements(records);
  const lastOf = new Map<string, StoredRecord>();
  for (const record of records) {
    const subject = subjectOf(record.value.actions[0], record.value.boardId);
    if (!subject) continue;
    const last = lastOf.get(subject);
    if (!last || isLater(stampOf(record), stampOf(last))) lastOf.set(subject, record);
  }
  return records.filter((record) => {
    const { boardId, actions } = record.value;
    const [action] = actions;
    const subject = subjectOf(action, boardId);
    // Compares the objects themselves, which works because lastOf was filled from this same list.
    if (subject && lastOf.get(subject) !== record) return false;
    // Without a fid, the file is the part of the board id after the last #: "a#b" gives "b", and
    // an id without # counts as a whole.
    if (files.has('fid' in action ? action.fid : boardId.slice(boardId.lastIndexOf('#') + 1))) return false;
    // What it has wiped is left out already.
    if (action.action === 9) return false;
    // Such a record stays as long as one of its elements does, even if it also names some that are
    // gone.
    if (action.action === 7 || action.action === 8) return action.els.some((id) => !gone.has(id));
    if (action.action === 6) return action.els.some(({ el }) => !gone.has(el));
    return !gone.has(elementOf(action) ?? '');
  });
}
