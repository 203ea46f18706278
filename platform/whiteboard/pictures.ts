import type { Size } from '@common/geometry';
import type { BoardCore } from './core';
import { canBeDecoded } from './draw/copier';
import { fetchPicture, isDrawing, openPicture } from './draw/picture-files';
import { isTooLarge } from './draw/pictures';
import type { BoardEventQueue } from './events';
import { WarningCode } from './files';
import { addition } from './sync/undo';
import { upload } from './sync/uploads';
import { GRID, type Extent, type Point } from './wire';
import type { Box } from './model/elements';

/** Largest part of the board's sides that a new picture covers. */
const LARGEST_PART = 0.6;
/** A picture whose middle is another one's would hide it: it stands so far aside, in both directions. */
const ASIDE = GRID / 40;

export type PictureSource = string | { data: File; userData?: unknown };

class PictureTooLarge extends Error {}

/** Rejects pictures that no page would show. Drawings (SVG) have no pixels. */
async function measure(source: string | File): Promise<Size> {
  const { width, height } = await openPicture(source);
  const isDrawing = typeof source === 'string' ? /\.svg($|\?)/i.test(source) : source.type.includes('svg');
  if (!isDrawing && isTooLarge({ width, height })) {
    throw new PictureTooLarge(`The picture has ${width} × ${height} pixels`);
  }
  return { width, height };
}

async function isDamaged(source: string | File): Promise<boolean> {
  const file = typeof source === 'string' ? await fetchPicture(source).catch(() => undefined) : source;
  return file !== undefined && !isDrawing(file) && !(await canBeDecoded(file));
}

/** Position and size of a new picture: centred, with its own aspect ratio. */
function fitPicture(picture: Size, aspect: number): { at: Point; size: Extent } {
  const proportion = (picture.width || 1) / (picture.height || 1) / aspect;
  const width = LARGEST_PART * Math.min(1, proportion);
  const height = width / proportion;
  return {
    at: { x: Math.round(((1 - width) / 2) * GRID), y: Math.round(((1 - height) / 2) * GRID) },
    size: { w: Math.round(width * GRID), h: Math.round(height * GRID) },
  };
}

/** Several pictures that are added one after the other can all be seen. */
function stepAside({ at, size }: { at: Point; size: Extent }, others: readonly { box: Box }[]): Point {
  const middleOf = ({ x, y, w, h }: Box) => ({ x: x + w / 2, y: y + h / 2 });
  let { x, y } = at;
  const isTaken = () => {
    const own = middleOf({ x, y, ...size });
    return others
      .map(({ box }) => middleOf(box))
      .some((other) => Math.hypot(other.x - own.x, other.y - own.y) < ASIDE);
  };
  const hasRoom = () => Math.max(x + size.w, y + size.h) + ASIDE <= GRID;
  while (isTaken() && hasRoom()) {
    x += ASIDE;
    y += ASIDE;
  }
  return { x, y };
}

/** Data addresses are uploaded like files, because records must stay small. */
async function asFile(address: string): Promise<File> {
  const picture = await (await fetch(address)).blob();
  return new File([picture], 'picture', { type: picture.type });
}

/** Uploads and measures a picture, then adds it to the board that was shown at the call. */
export async function addPicture(
  core: BoardCore,
  events: BoardEventQueue,
  id: string,
  source: PictureSource,
  aspect: number,
): Promise<void> {
  const boardId = core.state.page().id;
  const isData = typeof source === 'string' && /^(data|blob):/.test(source);
  try {
    const file = typeof source !== 'string' ? source.data : isData ? await asFile(source) : undefined;
    const picture = await measure(file ?? String(source));
    // Meanwhile the file is uploaded, which usually takes longer.
    const damage = isDamaged(file ?? String(source));
    const url = file
      ? await upload(core.access, file, 'files', (percent) => {
          if (percent < 1) events.emit('TEB_FILEUPLOADPROGRESS', { percent });
        })
      : String(source);
    if (await damage) throw new Error('The picture is damaged');
    const box = fitPicture(picture, aspect);
    const others = core.state.drawings.visible(boardId).filter(({ kind }) => kind === 'picture');
    const at = stepAside(box, others);
    core.act({ action: 5, el: id, url, ...box, at }, { boardId });
    core.remember(boardId, addition([id]));
  } catch (error) {
    const code = error instanceof PictureTooLarge ? WarningCode.PICTURE_TOO_LARGE : 0;
    events.emit('TEB_WARNING', code, error instanceof Error ? error.message : String(error));
  } finally {
    // Also after a failure: callers close their progress notice at 1.
    if (typeof source !== 'string') events.emit('TEB_FILEUPLOADPROGRESS', { percent: 1 });
  }
}
