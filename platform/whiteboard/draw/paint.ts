import { isStudentId } from '@common/member-ids';
import { GRID } from '../wire';
import {
  placed,
  TEXT_LINE_HEIGHT,
  type BoardElement,
  type Box,
  type PaintedBox,
  type PictureElement,
} from '../model/elements';
import { TEXT_FONT } from './style';

/** Size in pixels of the area that shows the whole board. */
export interface Sheet {
  width: number;
  height: number;
}

export type PictureSource = (element: PictureElement) => HTMLImageElement | ImageBitmap | undefined;

/** Thickness and text sizes are relative to the height, so they don't depend on the aspect ratio. */
export function toPixels(size: number, sheet: Sheet): number {
  return (size / GRID) * sheet.height;
}

/** Pixels */
const LEAST_LENGTH = 0.01;

/** Quadratic curves through the midpoints of neighbouring points. */
function strokePath(points: number[]): Path2D {
  const path = new Path2D();
  const last = points.length - 2;
  path.moveTo(points[0]!, points[1]!);
  for (let index = 2; index < last; index += 2) {
    const x = points[index]!;
    const y = points[index + 1]!;
    path.quadraticCurveTo(x, y, (x + points[index + 2]!) / 2, (y + points[index + 3]!) / 2);
  }
  // Browsers paint no line without a length, and a tap is a dot.
  path.lineTo(points[last]! + LEAST_LENGTH, points[last + 1]!);
  return path;
}

function shapePath(element: BoardElement & { kind: 'shape' }, sheet: Sheet): Path2D {
  const path = new Path2D();
  const toSheet = (point: { x: number; y: number }) => ({
    x: (point.x / GRID) * sheet.width,
    y: (point.y / GRID) * sheet.height,
  });
  const corner = toSheet(element.box);
  const width = (element.box.w / GRID) * sheet.width;
  const height = (element.box.h / GRID) * sheet.height;
  if (element.shape === 5) {
    path.ellipse(corner.x + width / 2, corner.y + height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI);
  } else if (element.shape === 6) {
    path.rect(corner.x, corner.y, width, height);
  } else {
    const from = toSheet(placed(element, element.from.x, element.from.y));
    const to = toSheet(placed(element, element.to.x, element.to.y));
    path.moveTo(from.x, from.y);
    path.lineTo(to.x, to.y);
    if (element.arrow) {
      const angle = Math.atan2(to.y - from.y, to.x - from.x);
      const length = Math.max(10, toPixels(element.thickness, sheet) * 4);
      for (const side of [-1, 1]) {
        path.moveTo(to.x, to.y);
        path.lineTo(
          to.x - length * Math.cos(angle + side * 0.45),
          to.y - length * Math.sin(angle + side * 0.45),
        );
      }
    }
  }
  return path;
}

/** Cached paths, valid while neither the element nor the sheet changes. */
const paths = new WeakMap<BoardElement, { key: string; path: Path2D }>();

function pathOf(element: BoardElement & { kind: 'stroke' | 'shape' }, sheet: Sheet): Path2D {
  const { x, y, w, h } = element.box;
  const length = element.kind === 'stroke' ? element.points.length : 0;
  const key = `${sheet.width} ${sheet.height} ${x} ${y} ${w} ${h} ${length}`;
  const kept = paths.get(element);
  if (kept?.key === key) return kept.path;

  let path: Path2D;
  if (element.kind === 'shape') {
    path = shapePath(element, sheet);
  } else {
    const points: number[] = new Array(length);
    for (let index = 0; index < length; index += 2) {
      const point = placed(element, element.points[index]!, element.points[index + 1]!);
      points[index] = (point.x / GRID) * sheet.width;
      points[index + 1] = (point.y / GRID) * sheet.height;
    }
    path = strokePath(points);
  }
  paths.set(element, { key, path });
  return path;
}

function paintText(
  context: CanvasRenderingContext2D,
  element: BoardElement & { kind: 'text' },
  sheet: Sheet,
): void {
  const grown = element.natural.h > 0 ? element.box.h / element.natural.h : 1;
  const size = toPixels(element.size, sheet) * grown;
  const x = (element.box.x / GRID) * sheet.width;
  const y = (element.box.y / GRID) * sheet.height;
  context.fillStyle = element.color;
  context.font = `${size}px ${TEXT_FONT}`;
  context.textBaseline = 'alphabetic';
  // The same baseline as in the text box, so that the text doesn't move when the box closes.
  const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = context.measureText('字');
  const baseline = Math.floor((size * TEXT_LINE_HEIGHT - ascent - descent) / 2) + ascent;
  element.text.split('\n').forEach((line, index) => {
    context.fillText(line, x, y + index * size * TEXT_LINE_HEIGHT + baseline);
  });
}

export function paintElement(
  context: CanvasRenderingContext2D,
  element: BoardElement,
  sheet: Sheet,
  pictures: PictureSource,
): void {
  if (element.kind === 'text') {
    paintText(context, element, sheet);
  } else if (element.kind === 'picture') {
    const picture = pictures(element);
    const { x, y, w, h } = element.box;
    // Each painting could decode a picture itself anew: a few damaged ones would stop the page for minutes.
    const mayHang = picture instanceof HTMLImageElement && isStudentId(element.owner);
    if (picture && !mayHang) {
      context.drawImage(
        picture,
        (x / GRID) * sheet.width,
        (y / GRID) * sheet.height,
        (w / GRID) * sheet.width,
        (h / GRID) * sheet.height,
      );
    }
  } else {
    context.strokeStyle = element.color;
    context.lineWidth = Math.max(1, toPixels(element.thickness, sheet));
    context.lineCap = 'round';
    context.lineJoin = 'round';
    context.stroke(pathOf(element, sheet));
  }
}

/** Bounding box of an element's paint, in pixels of the sheet. */
export function areaOf({ box, margin }: PaintedBox, sheet: Sheet): Box {
  const room = Math.max(12, toPixels(margin, sheet));
  return {
    x: (box.x / GRID) * sheet.width - room,
    y: (box.y / GRID) * sheet.height - room,
    w: (box.w / GRID) * sheet.width + 2 * room,
    h: (box.h / GRID) * sheet.height + 2 * room,
  };
}
