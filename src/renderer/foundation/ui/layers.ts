/**
 * The stacking order, the same in every window. Each layer takes a hundred, each sub-layer its
 * place within it.
 */
const LAYERS = {
  board: [],
  video: [
    'videoDrag',
    'defaultImg',
    'onBoard',
    'cameraFail',
    'cameraDis',
    'offline',
    'videoTool',
    'music',
    'screenCapture',
  ],
  tool: ['countdown', 'randomSelect', 'responder', 'attendance', 'answerMachine', 'rankList'],
  interactive: ['discuss', 'studentList'],
  global: [
    'topBarPopper',
    'leftBarPopper',
    'rightBarPopper',
    'discussBtn',
    'handsUpBtn',
    'handsUpList',
    'reward',
    'screenShare',
    'beauty',
    'deviceTest',
    'dialog',
    'topBar',
    'mask',
    'mainDialog',
    'toast',
    'guidance',
    'initFailTip',
  ],
} as const;

type Layers = typeof LAYERS;
type Layer = keyof Layers;
/** A tool's window in a class. */
export type ToolLayer = Layers['tool'][number];
export type GlobalLayer = Layers['global'][number];

/** z-index of a layer or of one of its sub-layers; undefined for names that the table lacks. */
export function zIndexOf(layer: string, subLayer?: string): number | undefined {
  const position = Object.keys(LAYERS).indexOf(layer);
  if (position < 0) return undefined;
  const base = 100 * (position + 1);
  if (subLayer === undefined) return base;
  const subLayers: readonly string[] = LAYERS[layer as Layer];
  const subPosition = subLayers.indexOf(subLayer);
  return subPosition < 0 ? undefined : base + subPosition + 1;
}
