import type { IconNode } from 'lucide';

/** Elements inside a 24 × 24 view box; lines take the colour of the text around them. */
export type Drawing = IconNode;

/** Colours that mean the same on light and dark pages and carry a white sign well. */
export const TINT = {
  blue: '#2f6ff0',
  green: '#17995b',
  amber: '#e8870e',
  red: '#e0444b',
  violet: '#7a5af0',
  pink: '#d9488f',
  grey: '#8792a5',
} as const;

interface Placement {
  /** Size against the full 24 × 24 drawing. */
  scale?: number;
  x?: number;
  y?: number;
  stroke?: string;
  width?: number;
}

/** The drawing, smaller around its middle and shifted, in another colour or line width. */
export function placed(drawing: Drawing, { scale = 1, x = 0, y = 0, stroke, width }: Placement): Drawing {
  const corner = 12 - 12 * scale;
  const transform = `translate(${corner + x} ${corner + y}) scale(${scale})`;
  return drawing.map(([tag, attributes]) => [
    tag,
    {
      ...attributes,
      transform,
      ...(stroke && { stroke }),
      ...(stroke && attributes.fill === 'currentColor' && { fill: stroke }),
      ...(width && { 'stroke-width': width / scale }),
    },
  ]);
}

export const tinted = (drawing: Drawing, stroke: string): Drawing => placed(drawing, { stroke });

/** White sign on a filled circle: results, notices, call buttons. */
export const disc = (fill: string, sign: Drawing, scale = 0.58): Drawing => [
  ['circle', { cx: 12, cy: 12, r: 10, fill, stroke: 'none' }],
  ...placed(sign, { scale, stroke: '#fff', width: 2.1 }),
];

/** White sign on a sheet with a folded corner: kinds of files. */
export const sheet = (fill: string, sign: Drawing, scale = 0.5): Drawing => [
  ['path', { d: 'M7 2h7.5L21 8.5V19a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3V5a3 3 0 0 1 3-3z', fill, stroke: 'none' }],
  ['path', { d: 'M14.5 2 21 8.5h-4.5a2 2 0 0 1-2-2z', fill: '#fff', 'fill-opacity': 0.42, stroke: 'none' }],
  ...placed(sign, { scale, x: 0.4, y: 2.4, stroke: '#fff', width: 1.7 }),
];

/** Everything but a band from the upper left to the lower right corner. */
const BESIDE_SLASH =
  'clip-path: polygon(3.2px 0, 24px 0, 24px 20.8px, 3.2px 0, 0 3.2px, 20.8px 24px, 0 24px, 0 3.2px, 3.2px 0) view-box';

/** Crossed out, for a tool that is off and has no drawing of its own for it. */
export const struck = (drawing: Drawing): Drawing => [
  ...drawing.map(([tag, attributes]): Drawing[number] => [tag, { ...attributes, style: BESIDE_SLASH }]),
  ['path', { d: 'm2.5 2.5 19 19' }],
];

/** Large quiet picture for lists without content. */
export const scene = (drawing: Drawing): Drawing => [
  ['circle', { cx: 12, cy: 12, r: 11, fill: 'var(--color-sunken)', stroke: 'none' }],
  ...placed(drawing, { scale: 0.52, stroke: 'var(--color-text-faint)', width: 0.75 }),
];
