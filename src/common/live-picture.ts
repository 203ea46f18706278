import type { Bounds, Size } from './geometry';

/** The one picture that viewers of a live see, mixed from what its teachers and students send. */

export const LIVE_CANVAS: Size = { width: 1920, height: 1080 };

/** Beside several cameras the shared stream keeps the shape that the whiteboard has on the teachers' stage. */
const SHARED_HEIGHT = Math.round((LIVE_CANVAS.width * 5) / 11);
const STRIP_HEIGHT = LIVE_CANVAS.height - SHARED_HEIGHT;
/** A camera of the strip is 16:9 until the strip is full. */
const STRIP_TILE_WIDTH = Math.round((STRIP_HEIGHT * 16) / 9);

/**
 * Streams by the number that travels: the `user_type` of an entry in the stage list, and the `append_stream` of a
 * layout, where 0 stands for nothing beside the cameras.
 */
export const StreamKinds = { camera: 0, board: 1, screen: 2 } as const;
export type StreamKind = keyof typeof StreamKinds;

/** Pictures that a teacher can show beside the cameras, by the stream that carries them. */
export const SHARED_STREAMS = { board: 'board', course: 'board', screen: 'screen' } as const;
export type SharedKind = keyof typeof SHARED_STREAMS;

/** Layout as the presenter's client sends it. */
export interface LiveTemplate {
  isRoundTable: boolean;
  cameraX: number;
  cameraY: number;
  cameraWidth: number;
  cameraHeight: number;
  appendStream: number;
  appendStreamId: string;
  appendStreamX: number;
  appendStreamY: number;
  appendStreamWidth: number;
  appendStreamHeight: number;
}

/** Fields of the stage list that the picture needs. */
export interface StageEntry {
  user_id: string;
  /** One of `StreamKinds`. */
  user_type: number;
  on_stage: number;
  camera_on: number;
  sort: number;
}

export interface PlacedStream {
  userId: string;
  kind: StreamKind;
  /** Nothing is sent: name and portrait stand there. */
  isOff: boolean;
  bounds: Bounds;
}

/** In the corner of a shared stream that fills the canvas, as long as nobody chose another place. */
const USUAL_CAMERA: Bounds = { x: 1440, y: 810, width: 480, height: 270 };

/** Reads the fields of `v2/update_template`; what is missing or no number gets its usual place. */
export function readLiveTemplate(fields: Readonly<Record<string, unknown>>): LiveTemplate {
  const number = (name: string, fallback: number) => {
    const value = parseFloat(String(fields[name]));
    return Number.isFinite(value) ? value : fallback;
  };
  const id = fields.append_stream_id;
  return {
    isRoundTable: number('is_round_table', 0) === 1,
    cameraX: number('camera_x', USUAL_CAMERA.x),
    cameraY: number('camera_y', USUAL_CAMERA.y),
    cameraWidth: number('camera_width', USUAL_CAMERA.width),
    cameraHeight: number('camera_height', USUAL_CAMERA.height),
    appendStream: number('append_stream', StreamKinds.camera),
    appendStreamId: typeof id === 'string' ? id : '',
    appendStreamX: number('append_stream_x', 0),
    appendStreamY: number('append_stream_y', 0),
    appendStreamWidth: number('append_stream_width', LIVE_CANVAS.width),
    appendStreamHeight: number('append_stream_height', LIVE_CANVAS.height),
  };
}

/** Cameras alone: side by side up to three, then in two rows. */
export function cameraGrid(count: number): Bounds[] {
  const rows = count > 3 ? 2 : 1;
  const columns = Math.ceil(count / rows);
  const width = LIVE_CANVAS.width / columns;
  const height = LIVE_CANVAS.height / rows;
  return Array.from({ length: count }, (_, index) => ({
    x: (index % columns) * width,
    y: Math.floor(index / columns) * height,
    width,
    height,
  }));
}

/** Cameras beside a shared stream: one centred row above it. */
export function cameraStrip(count: number): Bounds[] {
  const width = Math.min(STRIP_TILE_WIDTH, LIVE_CANVAS.width / count);
  const left = (LIVE_CANVAS.width - count * width) / 2;
  return Array.from({ length: count }, (_, index) => ({
    x: left + index * width,
    y: 0,
    width,
    height: STRIP_HEIGHT,
  }));
}

/** Whoever speaks on stage has a place, also without a camera. Alone there he has none: he would cover the page. */
function peopleOn(stage: readonly StageEntry[]): StageEntry[] {
  const people = stage
    .filter(({ user_type, on_stage }) => user_type === StreamKinds.camera && on_stage)
    .sort((one, other) => one.sort - other.sort);
  return people.length > 1 ? people : people.filter(({ camera_on }) => camera_on);
}

/** Everything that the picture shows, from the bottom to the top. */
export function livePicture(template: LiveTemplate, stage: readonly StageEntry[]): PlacedStream[] {
  const people = peopleOn(stage);
  const place = (places: Bounds[]): PlacedStream[] =>
    people.map(({ user_id, camera_on }, index) => ({
      userId: user_id,
      kind: 'camera',
      isOff: !camera_on,
      bounds: places[index]!,
    }));

  const { appendStream, appendStreamId } = template;
  const isBoard = appendStream === StreamKinds.board;
  if (!isBoard && appendStream !== StreamKinds.screen) return place(cameraGrid(people.length));

  const shared = (bounds: Bounds): PlacedStream => ({
    userId: appendStreamId,
    kind: isBoard ? 'board' : 'screen',
    isOff: false,
    bounds,
  });
  // The sent places are made for one camera.
  if (people.length > 1 || (template.isRoundTable && people.length)) {
    const below = { x: 0, y: STRIP_HEIGHT, width: LIVE_CANVAS.width, height: SHARED_HEIGHT };
    return [shared(below), ...place(cameraStrip(people.length))];
  }
  const camera = {
    x: template.cameraX,
    y: template.cameraY,
    width: template.cameraWidth,
    height: template.cameraHeight,
  };
  const stream = {
    x: template.appendStreamX,
    y: template.appendStreamY,
    width: template.appendStreamWidth,
    height: template.appendStreamHeight,
  };
  return [shared(stream), ...place([camera])];
}
