import { DEFAULT_FILE, GRID, type BoardAction, type SyncValue } from '../wire';
import { boxAround, grow, isLater, TEXT_LINE_HEIGHT, type Box, type BoardElement } from './elements';
import type { Stamp, StrokeElement } from './elements';
import { wasSeen, type BoardState, type Page } from './state';

/** What a change did, for drawing and events. */
export type Change =
  | { kind: 'grown'; page: Page; element: StrokeElement }
  | { kind: 'added'; page: Page; element: BoardElement }
  | { kind: 'redraw'; page: Page; area?: Box }
  | { kind: 'boardAdded' | 'boardDeleted'; fid: string; id: string }
  | { kind: 'fileAdded'; fid: string }
  | { kind: 'fileDeleted'; fid: string }
  | { kind: 'shown' }
  | { kind: 'zoomed'; page: Page }
  | { kind: 'stepped'; page: Page }
  | { kind: 'video'; fid: string }
  | { kind: 'music' | 'musicAdded' | 'musicRemoved'; id: string }
  | { kind: 'laser'; x: number; y: number; operator: string };

export interface ApplyContext {
  operator: string;
  boardId: string;
  /** Absent for own changes that stay private: what others send later still wins over them. */
  stamp?: Stamp;
  /** Board width by its height: a text's width follows from it. */
  aspect: number;
  /** Milliseconds that the change is old; running media are that much further on. */
  age: number;
}

/** Names a board or element that has not arrived yet; the record is tried again a little later. */
export class NotYetKnown extends Error {}

type ActionOf<Code extends BoardAction['action']> = Extract<BoardAction, { action: Code }>;

function known<Value>(value: Value | undefined): Value {
  if (value === undefined) throw new NotYetKnown();
  return value;
}

const WIDE =
  /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6]|\p{Extended_Pictographic}/u;

/** A text's extent by its characters, so that every member reckons with the same box. */
export function textBox(at: { x: number; y: number }, text: string, size: number, aspect: number): Box {
  const lines = text.split('\n');
  const longest = Math.max(
    ...lines.map((line) => [...line].reduce((width, sign) => width + (WIDE.test(sign) ? 1 : 0.56), 0)),
  );
  return { ...at, w: (longest * size) / aspect, h: lines.length * size * TEXT_LINE_HEIGHT };
}

function addElement(state: BoardState, page: Page, element: BoardElement): Change[] {
  if (state.elements.has(element.id)) return [];
  state.insert(page, element);
  return element.hidden ? [] : [{ kind: 'added', page, element }];
}

function stroke(state: BoardState, action: ActionOf<2>, context: ApplyContext): Change[] {
  const points: number[] = [];
  let x = 0;
  let y = 0;
  for (let index = 0; index < action.p.length; index += 2) {
    x += action.p[index]!;
    y += action.p[index + 1]!;
    points.push(x, y);
  }
  const begun = state.elements.get(action.el);
  if (!begun) {
    if (action.w === undefined) throw new NotYetKnown();
    const page = known(state.pages.get(context.boardId));
    const box = boxAround(points);
    const element: StrokeElement = {
      ...newElement(action.el, context, box),
      kind: 'stroke',
      points,
      thickness: action.w,
      color: action.c ?? '#000000',
      finished: action.end === 1,
    };
    state.insert(page, element);
    if (element.hidden) return [];
    return [element.finished ? { kind: 'added', page, element } : { kind: 'grown', page, element }];
  }
  return extendStroke(begun.page, begun.element, points, action.end === 1);
}

/** Adds points (x, y, x, y …) to a stroke under way. */
export function extendStroke(page: Page, element: BoardElement, points: number[], end: boolean): Change[] {
  if (element.kind !== 'stroke' || element.finished) return [];
  for (let index = 0; index < points.length; index += 2) {
    element.points.push(points[index]!, points[index + 1]!);
    element.natural = grow(element.natural, points[index]!, points[index + 1]!);
  }
  element.box = { ...element.natural };
  element.finished = end;
  if (element.hidden) return [];
  return [end ? { kind: 'added', page, element } : { kind: 'grown', page, element }];
}

function newElement(id: string, context: ApplyContext, box: Box) {
  return {
    id,
    owner: context.operator,
    created: context.stamp ?? { clock: 0, instance: '' },
    hidden: false,
    natural: { ...box },
    box: { ...box },
  };
}

/** Hides or brings back elements; of two changes to one element the later wins, whenever it arrives. */
function setHidden(elements: BoardElement[], hidden: boolean, stamp?: Stamp): BoardElement[] {
  return elements.filter((element) => {
    if (stamp && !isLater(stamp, element.visibilityChanged)) return false;
    if (stamp) element.visibilityChanged = stamp;
    if (element.hidden === hidden) return false;
    element.hidden = hidden;
    return true;
  });
}

function redraws(state: BoardState, changed: BoardElement[]): Change[] {
  return changed.map(({ id, box }) => ({
    kind: 'redraw',
    page: state.elements.get(id)!.page,
    area: { ...box },
  }));
}

function show(state: BoardState, action: ActionOf<401>, stamp?: Stamp): Change[] {
  const file = known(state.files.get(action.fid));
  if (!file.pages.includes(action.toBoardId)) throw new NotYetKnown();
  if (stamp && !isLater(stamp, state.shownChanged)) return [];
  if (stamp) state.shownChanged = stamp;
  file.currentPage = action.toBoardId;
  state.currentFile = file.id;
  return [{ kind: 'shown' }];
}

function addFile(state: BoardState, action: ActionOf<201>): Change[] {
  if (state.files.has(action.fid)) return [];
  state.addFile({
    id: action.fid,
    kind: action.kind,
    title: action.title,
    url: action.url,
    pageCount: action.pages,
    steps: action.steps ?? [],
  });
  return [{ kind: 'fileAdded', fid: action.fid }];
}

function deleteFile(state: BoardState, action: ActionOf<202>): Change[] {
  if (action.fid === DEFAULT_FILE || !state.files.has(action.fid)) return [];
  const wasShown = state.currentFile === action.fid;
  state.removeFile(action.fid);
  const changes: Change[] = [{ kind: 'fileDeleted', fid: action.fid }];
  if (wasShown) changes.push({ kind: 'shown' });
  return changes;
}

function deleteBoard(state: BoardState, action: ActionOf<101 | 102>): Change[] {
  const file = state.files.get(action.fid);
  if (!file || file.pages.length < 2 || !file.pages.includes(action.id)) return [];
  const wasShown = state.page().id === action.id;
  state.removePage(file, action.id);
  const changes: Change[] = [{ kind: 'boardDeleted', fid: action.fid, id: action.id }];
  if (wasShown) changes.push({ kind: 'shown' });
  return changes;
}

function clear(page: Page, action: ActionOf<9>, context: ApplyContext): Change[] {
  if (context.stamp && (!page.cleared || isLater(context.stamp, page.cleared.stamp))) {
    page.cleared = { seen: action.seen, stamp: context.stamp };
  }
  const covered = page.elements.filter(({ id }) => wasSeen(action.seen, id));
  return setHidden(covered, true, context.stamp).length > 0 ? [{ kind: 'redraw', page }] : [];
}

function place(state: BoardState, action: ActionOf<6>, stamp?: Stamp): Change[] {
  const found = action.els.map((target) => ({ target, entry: known(state.elements.get(target.el)) }));
  const changes: Change[] = [];
  for (const { target, entry } of found) {
    const { element, page } = entry;
    if (stamp && !isLater(stamp, element.placementChanged)) continue;
    if (stamp) element.placementChanged = stamp;
    changes.push({ kind: 'redraw', page, area: { ...element.box } });
    element.box = { ...target.at, ...target.size };
    changes.push({ kind: 'redraw', page, area: { ...element.box } });
  }
  return changes;
}

function mediaState(action: ActionOf<701 | 702>, context: ApplyContext) {
  const running = action.state === 'play' ? context.age / 1000 : 0;
  return {
    state: action.state,
    time: action.time + running,
    at: performance.now(),
    changed: context.stamp,
  };
}

/** The one road of every change: own, others' and the history's. */
export function apply(state: BoardState, action: BoardAction, context: ApplyContext): Change[] {
  const { stamp } = context;
  const page = () => known(state.pages.get(context.boardId));
  switch (action.action) {
    case 2:
      return stroke(state, action, context);
    case 3: {
      const box = boxAround([action.from.x, action.from.y, action.endPoint.x, action.endPoint.y]);
      return addElement(state, page(), {
        ...newElement(action.el, context, box),
        kind: 'shape',
        shape: action.shape,
        from: action.from,
        to: action.endPoint,
        thickness: action.w,
        color: action.c,
        arrow: action.arrow === 1,
      });
    }
    case 4:
      return addElement(state, page(), {
        ...newElement(action.el, context, textBox(action.at, action.text, action.size, context.aspect)),
        kind: 'text',
        text: action.text,
        size: action.size,
        color: action.c,
      });
    case 5:
      return addElement(state, page(), {
        ...newElement(action.el, context, { ...action.at, ...action.size }),
        kind: 'picture',
        url: action.url,
      });
    case 6:
      return place(state, action, stamp);
    case 7:
    case 8: {
      const elements = action.els.map((id) => known(state.elements.get(id)).element);
      return redraws(state, setHidden(elements, action.action === 7, stamp));
    }
    case 9:
      return clear(page(), action, context);
    case 13:
      return [{ kind: 'laser', x: action.x, y: action.y, operator: context.operator }];
    case 101: {
      const file = known(state.files.get(action.fid));
      if (state.pages.has(action.id)) return [];
      state.addPage(file, action.id, stamp);
      return [{ kind: 'boardAdded', fid: action.fid, id: action.id }];
    }
    case 102:
      return deleteBoard(state, action);
    case 201:
      return addFile(state, action);
    case 202:
      return deleteFile(state, action);
    case 301: {
      const zoomed = page();
      if (stamp && !isLater(stamp, zoomed.scaleChanged)) return [];
      if (stamp) zoomed.scaleChanged = stamp;
      zoomed.scale = action.scale;
      zoomed.centreX = action.cx / GRID;
      zoomed.centreY = action.cy / GRID;
      return [{ kind: 'zoomed', page: zoomed }];
    }
    case 401:
      return show(state, action, stamp);
    case 402: {
      const stepped = page();
      if (stamp && !isLater(stamp, stepped.stepChanged)) return [];
      if (stamp) stepped.stepChanged = stamp;
      stepped.step = Math.min(Math.max(0, action.step), state.stepsOf(stepped) - 1);
      return [{ kind: 'stepped', page: stepped }];
    }
    case 701: {
      const file = known(state.files.get(action.fid));
      if (stamp && !isLater(stamp, file.media?.changed)) return [];
      file.media = mediaState(action, context);
      return [{ kind: 'video', fid: file.id }];
    }
    case 702: {
      const music = known(state.music.get(action.el));
      if (stamp && !isLater(stamp, music.media?.changed)) return [];
      music.media = mediaState(action, context);
      return [{ kind: 'music', id: music.id }];
    }
    case 703:
      if (state.music.has(action.el)) return [];
      state.music.set(action.el, { id: action.el, url: action.url, owner: context.operator });
      return [{ kind: 'musicAdded', id: action.el }];
    case 704:
      return state.music.delete(action.el) ? [{ kind: 'musicRemoved', id: action.el }] : [];
    default:
      return [];
  }
}

/** Applies all actions of a value or, when one names something unknown, none that could not be repeated. */
export function applyValue(
  state: BoardState,
  value: SyncValue,
  instance: string,
  options: { aspect: number; age: number },
): Change[] {
  const context: ApplyContext = {
    operator: value.operator,
    boardId: value.boardId,
    stamp: { clock: value.clock, instance },
    ...options,
  };
  return value.actions.flatMap((action) => apply(state, action, context));
}
