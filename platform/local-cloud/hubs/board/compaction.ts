/*
 * Shortens a class's whiteboard records without changing what a late reader ends up seeing. A
 * finished stroke's parts become one record as soon as its end arrives, while overwritten and
 * hidden records are left out when the whole history is read. What overrides what is decided by
 * stamps, not by the order of arrival, so the input may be in any order.
 */
import {
  covers,
  fileOf,
  isLater,
  packPoints,
  subjectOf,
  unpackPoints,
  type BoardAction,
  type Stamp,
  type StoredRecord,
} from '../../../whiteboard/wire';

type StrokePart = Extract<BoardAction, { action: 2 }>;

const stampOf = ({ seq: [instance], value: { clock } }: StoredRecord): Stamp => ({ clock, instance });

/** Merges the parts of a finished stroke into one record. */
export function joinParts(parts: StoredRecord[]): StoredRecord {
  // Sorts a copy, because the order of arrival is still needed for the last line.
  const inOrder = parts.toSorted((one, other) => one.value.clock - other.value.clock);
  const actions = inOrder.map(({ value }) => value.actions[0] as StrokePart);
  const { x, y } = actions.at(-1)!;
  const p = packPoints(actions.flatMap((part) => unpackPoints(part.p)));
  const whole: StrokePart = { ...actions[0]!, x, y, p, end: 1, whole: 1 };
  // Number and sequence come from the part that arrived last, the value from the one with the
  // earliest clock. Parts 4, 5 and 6 with clocks 10, 12 and 11 become record 6 with clock 10 and
  // the points of 4, 6, 5. A reader who has got as far as 5 thus still receives the whole stroke.
  return { ...parts.at(-1)!, value: { ...inOrder[0]!.value, actions: [whole] } };
}

/** Keeps the later stamp of each name. */
function note(stamps: Map<string, Stamp>, name: string, stamp: Stamp): void {
  if (isLater(stamp, stamps.get(name))) stamps.set(name, stamp);
}

/** Ids of the hidden elements. When one is shown again, boards read the history anew. */
function hiddenElements(records: StoredRecord[]): Set<string> {
  const hidden = new Map<string, Stamp>();
  const shown = new Map<string, Stamp>();
  const clearings = records.filter(({ value }) => value.actions[0].action === 9);
  for (const record of records) {
    const stamp = stampOf(record);
    const [action] = record.value.actions;
    if (action.action === 7) for (const id of action.els) note(hidden, id, stamp);
    else if (action.action === 8) for (const id of action.els) note(shown, id, stamp);
    else if (action.action < 6 && 'el' in action) {
      for (const clearing of clearings) {
        const [clear] = clearing.value.actions as [Extract<BoardAction, { action: 9 }>];
        // A clearing hides just the elements that it lists as seen on its own board, so a stroke
        // unknown to whoever cleared the board survives.
        const isCleared = clearing.value.boardId === record.value.boardId && covers(clear.seen, action.el);
        if (isCleared) note(hidden, action.el, stampOf(clearing));
      }
    }
  }
  // Hidden at clock 5 and shown at 8 means visible; hidden once more at 9 means hidden.
  return new Set([...hidden].filter(([id, stamp]) => isLater(stamp, shown.get(id))).map(([id]) => id));
}

/**
 * Records for a member who joins late: all but those that later ones have overwritten. Erasing records stay,
 * because the elements that they erase may arrive later.
 */
export function withoutVoid(records: StoredRecord[]): StoredRecord[] {
  // The first pass must see all records before the filter runs, since a later one can void any
  // earlier one.
  const hidden = hiddenElements(records);
  const deletions = new Map<string, Stamp>();
  const lastOf = new Map<string, StoredRecord>();
  for (const record of records) {
    const [action] = record.value.actions;
    if (action.action === 202) note(deletions, action.fid, stampOf(record));
    const subject = subjectOf(action, record.value.boardId);
    const last = subject && lastOf.get(subject);
    if (subject && (!last || isLater(stampOf(record), stampOf(last)))) lastOf.set(subject, record);
  }
  return records.filter((record) => {
    const { boardId, actions } = record.value;
    const [action] = actions;
    const subject = subjectOf(action, boardId);
    // Compares the object itself, so exactly one record per subject remains.
    if (subject) return lastOf.get(subject) === record;
    // One element that is still visible is enough to keep the record for all of its ids.
    if (action.action === 8) return action.els.some((id) => !hidden.has(id));
    if (action.action === 6) return action.els.some(({ el }) => !hidden.has(el));
    if (action.action > 5 || !('el' in action)) return true;
    const deletion = deletions.get(fileOf(boardId));
    // A deleted file takes along the elements stamped before its deletion; those drawn on it
    // afterwards stay.
    return !hidden.has(action.el) && !(deletion && isLater(deletion, stampOf(record)));
  });
}
