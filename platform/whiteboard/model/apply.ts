/*
 * Applies one action to the state and returns its effects for drawing and events. Actions on
 * elements work on `state.drawings`, while those on files, pages and media go into `state.log`,
 * whose new outline is compared with the old one. Actions can arrive in a different order at each
 * member, so stamps decide between competing moves, and what comes before its element is kept
 * under the element's id in the overrides.
 */
import { isLater, type BoardAction, type DrawingAction, type OutlineAction, type Stamp } from '../wire';
import { changesBetween, type Change } from './changes';
import {
  boxAround,
  paintedBox,
  TEXT_LINE_HEIGHT,
  type BoardElement,
  type Box,
  type StrokeElement,
  type StrokePart,
} from './elements';
import type { BoardState } from './state';
import { takePart } from './strokes';

/** Estimated width of a letter relative to its size, for texts without a measured width. */
const USUAL_LETTER_WIDTH = 0.5;

interface ApplyContext {
  operator: string;
  /**
   * The board the action was made on, which need not be the one shown here.
   */
  boardId: string;
  stamp: Stamp;
  /** Age of the change in ms, to compute the position of playing media. */
  age: number;
  isPrivate?: boolean;
}

/** Applies a change to the state; own, others' and historic changes all pass here. */
export function apply(state: BoardState, action: BoardAction, context: ApplyContext): Change[] {
  if (action.action === 13) {
    return [
      { kind: 'laser', x: action.x, y: action.y, boardId: context.boardId, operator: context.operator },
    ];
  }
  return isDrawing(action) ? draw(state, action, context) : reorganise(state, action, context);
}

function isDrawing(action: DrawingAction | OutlineAction): action is DrawingAction {
  // The number alone decides: below 100 an action concerns elements, from 100 on the outline.
  return action.action < 100;
}

function reorganise(
  state: BoardState,
  action: OutlineAction,
  { boardId, stamp, isPrivate, age }: ApplyContext,
): Change[] {
  // The comparison below needs the old outline unchanged, so `log.add` has to return another
  // object and not alter this one.
  const before = state.outline;
  // Puts the change on this window's own clock: at 10000 with an age of 3000 it is 7000, and a
  // player following it adds those 3 seconds to the position.
  const at = performance.now() - age;
  state.outline = state.log.add({ action, boardId, stamp, isPrivate, at });
  const changes = changesBetween(before, state.outline);
  for (const change of changes) if (change.kind === 'boardDeleted') state.drawings.deleteBoard(change.id);
  // A file that goes as a whole yields no `boardDeleted` for its boards, so the loop above misses
  // their drawings.
  if (action.action === 202) state.drawings.deleteFile(action.fid, stamp);
  return changes;
}

function draw(state: BoardState, action: DrawingAction, context: ApplyContext): Change[] {
  const { drawings } = state;
  const { boardId, stamp } = context;
  switch (action.action) {
    case 2:
      return stroke(state, action, context);
    case 3: {
      const { from, endPoint: to } = action;
      return addElement(state, {
        ...newElement(action.el, context, boxAround([from.x, from.y, to.x, to.y])),
        kind: 'shape',
        shape: action.shape,
        from,
        to,
        thickness: action.w,
        color: action.c,
        arrow: action.arrow === 1,
      });
    }
    case 4: {
      const { text, size, c: color, at } = action;
      const lines = text.split('\n');
      // Without a width the longest line counts: "ab" above "abcd" at size 20 gives 4 * 20 * 0.5 =
      // 40.
      const w = action.w ?? Math.max(...lines.map(({ length }) => length)) * size * USUAL_LETTER_WIDTH;
      const box = { ...at, w, h: lines.length * size * TEXT_LINE_HEIGHT };
      return addElement(state, { ...newElement(action.el, context, box), kind: 'text', text, size, color });
    }
    case 5: {
      const box = { ...action.at, ...action.size };
      return addElement(state, { ...newElement(action.el, context, box), kind: 'picture', url: action.url });
    }
    case 6:
      return action.els.flatMap(({ el, at, size }) => place(state, el, { ...at, ...size }, stamp));
    case 7:
      return redraws(drawings.setHidden(action.els, true, stamp));
    case 8: {
      // Ids that find nothing belong to elements this member doesn't hold. `lacking` tells the
      // caller to read the history again, as redrawing can't bring them back.
      const isLacking = action.els.some((id) => !drawings.find(id));
      const changes = redraws(drawings.setHidden(action.els, false, stamp));
      return isLacking ? [...changes, { kind: 'lacking' }] : changes;
    }
    case 9:
      // Announces no redraw when nothing was cleared.
      return drawings.clear(boardId, action.seen, stamp).length > 0 ? [{ kind: 'redraw', boardId }] : [];
  }
}

function newElement(id: string, { operator, boardId, stamp }: ApplyContext, box: Box) {
  return {
    id,
    boardId,
    owner: operator,
    created: stamp,
    hidden: false,
    natural: { ...box },
    box: { ...box },
  };
}

function stroke(state: BoardState, action: StrokePart, context: ApplyContext): Change[] {
  const { clock } = context.stamp;
  const known = state.drawings.find(action.el);
  // The stroke exists already, so this part extends it. A part whose id belongs to another kind of
  // element is dropped.
  if (known) return known.kind === 'stroke' ? takePart(known, action, clock) : [];
  // Thickness and colour come with the opening part. One that arrives before it can't start the
  // stroke and waits with its clock under the stroke's id.
  if (action.w === undefined || !action.c) {
    (state.drawings.overridesOf(action.el).early ??= []).push({ action, clock });
    return [];
  }
  const element: StrokeElement = {
    ...newElement(action.el, context, { x: action.x, y: action.y, w: 0, h: 0 }),
    kind: 'stroke',
    points: [],
    parts: [],
    thickness: action.w,
    color: action.c,
    finished: false,
    isWhole: false,
  };
  if (!state.drawings.insert(element)) return [];
  // The opening part is taken first, then those that arrived too early. `early` is read after
  // `insert`, as the new element has none of its own.
  const changes = [{ action, clock }, ...(element.early ?? [])].map((part) =>
    takePart(element, part.action, part.clock),
  );
  // The list holds at least the opening part, so there is a last entry. Earlier results are
  // dropped, since they concern the same stroke.
  return changes.at(-1)!;
}

function addElement(state: BoardState, element: BoardElement): Change[] {
  // An element can be hidden once inserted, although `newElement` starts it visible; it is then
  // stored without being announced.
  return state.drawings.insert(element) && !element.hidden ? [{ kind: 'added', element }] : [];
}

function redraws(elements: BoardElement[]): Change[] {
  return elements.map((element) => ({
    kind: 'redraw',
    boardId: element.boardId,
    areas: [paintedBox(element)],
  }));
}

function place(state: BoardState, id: string, box: Box, stamp: Stamp): Change[] {
  const overrides = state.drawings.overridesOf(id);
  // An older move that arrives late is ignored, so members end with the same box in whatever order
  // they hear of the moves.
  if (!isLater(stamp, overrides.boxChanged)) return [];
  const element = state.drawings.find(id);
  // Taken before the box changes, because the area the element leaves has to be redrawn as well as
  // the one it enters.
  const before = element && paintedBox(element);
  // Recorded even if the element is unknown or hidden, when there is nothing to redraw yet.
  Object.assign(overrides, { box, boxChanged: stamp });
  if (!element || !before || element.hidden) return [];
  return [{ kind: 'redraw', boardId: element.boardId, areas: [before, paintedBox(element)] }];
}
