import { disc, TINT, type Drawing } from './drawing';

/** Drawings that the icon package lacks, in its manner: 24 × 24, round line ends. */

/** A teacher with open arms over the pages of a book. */
const emblem = (wings: string, head: string): Drawing => [
  ['path', { d: 'M5.6 8.2c2.9.5 4.9 2.3 5.7 5.2v4.9c-3.2-.8-5.3-3.2-5.7-7z', fill: wings, stroke: 'none' }],
  [
    'path',
    {
      d: 'M18.4 8.2c-2.9.5-4.9 2.3-5.7 5.2v4.9c3.2-.8 5.3-3.2 5.7-7z',
      fill: wings,
      'fill-opacity': 0.78,
      stroke: 'none',
    },
  ],
  ['circle', { cx: 12, cy: 7.3, r: 2.1, fill: head, stroke: 'none' }],
];

export const Logo: Drawing = [
  ['rect', { x: 1, y: 1, width: 22, height: 22, rx: 6.5, fill: '#1f63ee', stroke: 'none' }],
  ...emblem('#fff', '#ffd25e'),
];

export const LogoMain: Drawing = emblem('var(--color-brand)', '#f5b324').map(([tag, attributes]) => [
  tag,
  { ...attributes, transform: 'translate(-5.4 -5.9) scale(1.45)' },
]);

export const Line: Drawing = [['path', { d: 'M5 19 19 5' }]];
export const Arrow: Drawing = [['path', { d: 'M5 19 19 5M10.5 5H19v8.5' }]];
export const Oval: Drawing = [['ellipse', { cx: 12, cy: 12, rx: 9.5, ry: 7 }]];
export const Rect: Drawing = [['rect', { x: 3, y: 5, width: 18, height: 14, rx: 1.5 }]];

/** A handset laid down. */
export const HangUp: Drawing = [
  [
    'path',
    {
      d: 'M2 15v-2.6C4.6 9.6 8.1 8 12 8s7.4 1.6 10 4.4V15a2 2 0 0 1-2.6 1.9l-2.5-.8a2 2 0 0 1-1.4-1.9v-1.6a12.5 12.5 0 0 0-7 0v1.6a2 2 0 0 1-1.4 1.9l-2.5.8A2 2 0 0 1 2 15z',
    },
  ],
];

export const Mirror: Drawing = [
  ['path', { d: 'M12 3v2.5M12 10.7v2.6M12 18.5V21' }],
  ['path', { d: 'M8.5 6.5v11H3.2a.7.7 0 0 1-.6-1z', 'stroke-linejoin': 'round' }],
  ['path', { d: 'M15.5 6.5v11h5.3a.7.7 0 0 0 .6-1z', fill: 'currentColor', 'fill-opacity': 0.25 }],
];

/** Points up; a popup turns it towards what it belongs to. */
export const PopupArrow: Drawing = [
  ['path', { d: 'M2 18 10.6 7.4a1.8 1.8 0 0 1 2.8 0L22 18z', fill: 'currentColor', stroke: 'none' }],
];

export const Play: Drawing = [
  [
    'path',
    {
      d: 'M7 4.8v14.4a1 1 0 0 0 1.5.9l12-7.2a1 1 0 0 0 0-1.8l-12-7.2a1 1 0 0 0-1.5.9z',
      fill: 'currentColor',
    },
  ],
];

export const Pause: Drawing = [
  ['rect', { x: 6, y: 4.5, width: 3.6, height: 15, rx: 1, fill: 'currentColor' }],
  ['rect', { x: 14.4, y: 4.5, width: 3.6, height: 15, rx: 1, fill: 'currentColor' }],
];

export const RobotHead: Drawing = [
  ['path', { d: 'M3 17.5a9 9 0 0 1 18 0zM7.2 10 5 6.2M16.8 10 19 6.2' }],
  ['path', { d: 'M8.5 14h.01M15.5 14h.01', 'stroke-width': 2.2 }],
];

export const FourPanes: Drawing = [
  [
    'path',
    {
      d: 'M4.5 3.5h6v7.5H3.5V4.5a1 1 0 0 1 1-1zM13.5 3.5h6a1 1 0 0 1 1 1V11h-7zM3.5 14h7v6.5h-6a1 1 0 0 1-1-1zM13.5 14h7v5.5a1 1 0 0 1-1 1h-6z',
    },
  ],
];

/** Ring with one bright quarter; a spinning class turns it. */
export const ring = (colour: string): Drawing => [
  ['circle', { cx: 12, cy: 12, r: 9, stroke: colour, 'stroke-opacity': 0.22, 'stroke-width': 2.6 }],
  ['path', { d: 'M12 3a9 9 0 0 1 9 9', stroke: colour, 'stroke-width': 2.6 }],
];

/** Buttons of a window's frame: thin lines that stay crisp at 16 px. */
const thin = (d: string): Drawing => [['path', { d, 'stroke-width': 1.5, 'stroke-linejoin': 'miter' }]];
export const WindowClose = thin('m5.5 5.5 13 13M18.5 5.5l-13 13');
export const WindowMinimize = thin('M5 12h14');
export const WindowMaximize = thin('M5.5 5.5h13v13h-13z');
export const WindowRestore = thin('M5.5 8.5h10v10h-10zM8.5 8.5v-3h10v10h-3');

const light = (fill: string, d: string): Drawing => [
  ['circle', { cx: 12, cy: 12, r: 9, fill, stroke: 'none' }],
  ['path', { d, stroke: '#000', 'stroke-opacity': 0.55, 'stroke-width': 1.9 }],
];
export const MacClose = light('#ff5f57', 'm8.8 8.8 6.4 6.4M15.2 8.8l-6.4 6.4');
export const MacMinimize = light('#febc2e', 'M8 12h8');
export const MacMaximize = light('#28c840', 'M12 8v8M8 12h8');
export const MacRestore = light('#28c840', 'm8.5 15.5 7-7M8.8 11.8v3.4h3.4M15.2 12.2V8.8h-3.4');

const DIGITS = [
  'M10.6 9.6 12.6 8v7.6',
  'M10 9.7a2 2 0 1 1 3.5 1.5L10 15.6h4',
  'M10 8h4l-2.2 3a2.3 2.3 0 1 1-2 3.6',
];
/** Places one to three. */
export const medal = (place: 1 | 2 | 3): Drawing => {
  const colour = ['#f2b01e', '#93a1b5', '#cf8550'][place - 1]!;
  return [
    [
      'path',
      { d: 'm8 17-1.5 5.2 5.5-2.6 5.5 2.6L16 17z', fill: colour, 'fill-opacity': 0.6, stroke: 'none' },
    ],
    ['circle', { cx: 12, cy: 11, r: 8.6, fill: colour, stroke: 'none' }],
    ['circle', { cx: 12, cy: 11, r: 6.4, stroke: '#fff', 'stroke-opacity': 0.55, 'stroke-width': 1 }],
    ['path', { d: DIGITS[place - 1]!, transform: 'translate(0 -.8)', stroke: '#fff', 'stroke-width': 1.9 }],
  ];
};

export const Exclamation: Drawing = [['path', { d: 'M12 4v10M12 19.5v.01', 'stroke-width': 3 }]];
export const InfoSign: Drawing = [['path', { d: 'M12 10v10M12 4.5v.01', 'stroke-width': 3 }]];

export const Warning = disc(TINT.amber, Exclamation, 0.5);
