/*
 * Compares two outlines and lists their differences as changes, which `apply` returns for an
 * action on the outline. Files and boards come first, then the shown page, then music. Nothing is
 * kept between calls, and neither outline is altered. The changes that concern elements and the
 * laser are made in `apply` itself.
 */
import type { BoardElement, PaintedBox, StrokeElement } from './elements';
import type { Outline } from './outline';

/** Effect of an action on the state, for drawing and events. */
export type Change =
  | { kind: 'grown'; element: StrokeElement }
  | { kind: 'added'; element: BoardElement }
  /** Without areas the whole board. */
  | { kind: 'redraw'; boardId: string; areas?: PaintedBox[] }
  /** Elements are shown again that the history left out when this member read it. */
  | { kind: 'lacking' }
  | { kind: 'laser'; boardId: string; x: number; y: number; operator: string }
  | { kind: 'fileAdded' | 'fileDeleted'; fid: string }
  | { kind: 'boardAdded' | 'boardDeleted'; fid: string; id: string }
  | { kind: 'shown'; isOtherFile: boolean }
  | { kind: 'zoomed' | 'stepped' | 'video' }
  | { kind: 'music' | 'musicAdded' | 'musicRemoved'; id: string };

function* fileChanges(before: Outline, after: Outline): Generator<Change> {
  for (const { id: fid, pages } of after.files.values()) {
    const old = before.files.get(fid);
    if (!old) {
      yield { kind: 'fileAdded', fid };
      // A new file stands for all its boards; they are not listed singly. The same holds for a
      // deleted file below.
      continue;
    }
    // Tests whether the board exists, not its position, so a new order of pages alone yields
    // nothing.
    for (const id of pages) if (!before.pages.has(id)) yield { kind: 'boardAdded', fid, id };
    for (const id of old.pages) if (!after.pages.has(id)) yield { kind: 'boardDeleted', fid, id };
  }
  for (const fid of before.files.keys()) if (!after.files.has(fid)) yield { kind: 'fileDeleted', fid };
}

function* pageChanges(before: Outline, after: Outline): Generator<Change> {
  const old = before.page();
  const page = after.page();
  const isOtherFile = before.currentFile !== after.currentFile;
  // Turning to another page covers everything about it: step, zoom and video are not reported as
  // well, so whoever handles `shown` has to take them from the page.
  if (isOtherFile || old.id !== page.id) {
    yield { kind: 'shown', isOtherFile };
    return;
  }
  if (old.step !== page.step) yield { kind: 'stepped' };
  const isZoomed = old.scale !== page.scale || old.centreX !== page.centreX || old.centreY !== page.centreY;
  if (isZoomed) yield { kind: 'zoomed' };
  // Compares the time of the last command, not the state, so a seek during playback counts too.
  if (before.file().media?.at !== after.file().media?.at) yield { kind: 'video' };
}

function* musicChanges(before: Outline, after: Outline): Generator<Change> {
  for (const { id, media } of after.music.values()) {
    const old = before.music.get(id);
    if (!old) yield { kind: 'musicAdded', id };
    // New music that already has a playback state yields both changes, `musicAdded` first, so that
    // a player can exist before it is told to follow.
    if (media && media.at !== old?.media?.at) yield { kind: 'music', id };
  }
  for (const id of before.music.keys()) if (!after.music.has(id)) yield { kind: 'musicRemoved', id };
}

export function changesBetween(before: Outline, after: Outline): Change[] {
  return [...fileChanges(before, after), ...pageChanges(before, after), ...musicChanges(before, after)];
}
