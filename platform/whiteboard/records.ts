/** Sync records of the whiteboard. Coordinates are integers from 0 to 10000 across the board. */

export const GRID = 10_000;
export const DEFAULT_FILE = '#DEFAULT';

export interface Point {
  x: number;
  y: number;
}

/** Width and height on the same grid. */
export interface Extent {
  w: number;
  h: number;
}

/** Highest element number of each instance that the member knew when clearing the board. */
export type SeenElements = Record<string, number>;

export type FileKind = 'default' | 'slides' | 'document' | 'video';

export type DrawingAction =
  /** Part of a stroke. The first part has `w` and `c`, the last one `end`. */
  | {
      action: 2;
      el: string;
      /** Last point of this part: rooms show the operator's name there. */
      x: number;
      y: number;
      /** First point, then differences. */
      p: number[];
      w?: number;
      c?: string;
      end?: 1;
      /** Only in histories: the whole stroke, merged from its parts. */
      whole?: 1;
    }
  /** Line, oval or rectangle. */
  | {
      action: 3;
      el: string;
      shape: 4 | 5 | 6;
      from: Point;
      endPoint: Point;
      w: number;
      c: string;
      arrow?: 1;
    }
  /** Text. `w` is its width as measured by the author, so that all members have the same box. */
  | { action: 4; el: string; at: Point; w?: number; text: string; size: number; c: string }
  /** Picture. */
  | { action: 5; el: string; at: Point; size: Extent; url: string }
  /** Elements moved or sized. */
  | { action: 6; els: { el: string; at: Point; size: Extent }[] }
  /** Elements hidden (7) and back again (8). */
  | { action: 7 | 8; els: string[] }
  /** Board cleared. */
  | { action: 9; seen: SeenElements };

/** Files, boards, the shown page and media playback. */
export type OutlineAction =
  /** Board added (101) or deleted (102). */
  | { action: 101 | 102; fid: string; id: string }
  /** File added (201) or deleted (202). */
  | { action: 201; fid: string; kind: FileKind; title: string; url: string; pages: number }
  | { action: 202; fid: string }
  /** Zoom of a board. */
  | { action: 301; scale: number; cx: number; cy: number }
  /** Another board is shown (401), by default from its first step; or another step of its slide (402). */
  | { action: 401; toBoardId: string; fid: string; step?: number }
  | { action: 402; step: number }
  /** Video (701) and music (702) played or paused. */
  | { action: 701; fid: string; state: MediaCommand; time: number }
  | { action: 702; el: string; state: MediaCommand; time: number }
  /** Music added (703) or removed (704). */
  | { action: 703; el: string; url: string }
  | { action: 704; el: string };

/** 13: where a laser pointer is. */
export type BoardAction = DrawingAction | OutlineAction | { action: 13; x: number; y: number };

/** Seeking sends the current state with the new time, so that the last record is enough for late joiners. */
export type MediaCommand = 'play' | 'pause';

export interface SyncValue {
  operator: string;
  boardId: string;
  /** Always one action. */
  actions: [BoardAction];
  /**
   * Logical clock. Together with the instance it gives concurrent changes the same order at all members,
   * whatever the order of arrival.
   */
  clock: number;
}

export interface SyncRecord {
  /** Board instance and sequence number; 0 for transient records, which are not stored. */
  seq: [instance: string, number: number];
  value: SyncValue;
}

export interface StoredRecord extends SyncRecord {
  n: number;
  /** Milliseconds since 1970, by the server's clock. */
  at: number;
}

export interface HistoryAnswer {
  records: StoredRecord[];
  last: number;
  now: number;
  /** Names this history: a class that is held anew gets another one. Later requests tell which one they mean. */
  history: string;
}

/** HTTP status and error code of a request that means a former history. */
export const FORMER_HISTORY = 410;

/** Position of a change in the order common to all members: by clock, then by instance. */
export interface Stamp {
  clock: number;
  instance: string;
}

export function isLater(stamp: Stamp, than: Stamp | undefined): boolean {
  if (!than) return true;
  if (stamp.clock !== than.clock) return stamp.clock > than.clock;
  return stamp.instance > than.instance;
}

/** Key of a value that each change overwrites, so that only its last record matters. */
export function subjectOf(action: BoardAction, boardId: string): string | undefined {
  switch (action.action) {
    case 301:
    case 402:
      return `${action.action} ${boardId}`;
    case 401:
      return `401 ${action.toBoardId}`;
    case 701:
      return `701 ${action.fid}`;
    case 702:
      return `702 ${action.el}`;
    default:
      return undefined;
  }
}

/** File part of a board id; "DEFAULT" for boards of the default file. */
export function fileOf(boardId: string): string {
  return boardId.slice(boardId.lastIndexOf('#') + 1);
}

/** Delta-encodes x, y, x, y … to save characters. */
export function packPoints(points: readonly number[]): number[] {
  return points.map((value, index) => (index < 2 ? value : value - points[index - 2]!));
}

export function unpackPoints(packed: readonly number[]): number[] {
  const points: number[] = [];
  packed.forEach((value, index) => points.push(index < 2 ? value : value + points[index - 2]!));
  return points;
}

/** Headers for the credentials, which must not appear in addresses and so in logs. */
export const BOARD_HEADERS = {
  appId: 'x-board-app',
  userId: 'x-board-user',
  signature: 'x-board-signature',
} as const;

/** Progress of a document's conversion to page pictures. */
export interface TranscodeState {
  status: 'QUEUED' | 'PROCESSING' | 'FINISHED' | 'ERROR';
  /** 0 to 100 */
  progress: number;
  resultUrl: string;
  pages: number;
  resolution: string;
}
