import { execFile, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import type { Bounds } from '@common/geometry';
import type { InputDriver, Modifier, MouseButton } from './driver';

/** One running `xdotool` that reads its commands line by line, so that they keep their order. */

const BUTTONS: Record<MouseButton, number> = { left: 1, middle: 2, right: 3 };
const MODIFIERS: Record<Modifier, string> = {
  command: 'super',
  window: 'super',
  shift: 'shift',
  alt: 'alt',
  control: 'ctrl',
};

/** Names that X writes in its own way; the others are the same or a letter, a digit or a function key. */
const KEYSYMS: Record<string, string> = {
  backspace: 'BackSpace',
  tab: 'Tab',
  enter: 'Return',
  pause: 'Pause',
  capslock: 'Caps_Lock',
  escape: 'Escape',
  pageup: 'Prior',
  pagedown: 'Next',
  end: 'End',
  home: 'Home',
  left: 'Left',
  up: 'Up',
  right: 'Right',
  down: 'Down',
  printscreen: 'Print',
  insert: 'Insert',
  delete: 'Delete',
  multiply: 'KP_Multiply',
  add: 'KP_Add',
  subtract: 'KP_Subtract',
  decimal: 'KP_Decimal',
  divide: 'KP_Divide',
};

function keysym(key: string): string {
  return KEYSYMS[key] ?? key.replace(/^numpad/, 'KP_').replace(/^f(\d+)$/, 'F$1');
}

export function hasX11Driver({ DISPLAY, PATH = '' } = process.env): boolean {
  return Boolean(DISPLAY) && PATH.split(delimiter).some((folder) => existsSync(join(folder, 'xdotool')));
}

/**
 * Rejects where the tool finds no X server. The tool counts from the corner of all screens together; `screen` is
 * the one that is controlled, in pixels.
 */
export async function startX11Driver(screen: () => Bounds): Promise<InputDriver> {
  await promisify(execFile)('xdotool', ['getdisplaygeometry'], { timeout: 3000 });
  const tool = spawn('xdotool', ['-'], { stdio: ['pipe', 'ignore', 'ignore'] });
  tool.on('error', () => undefined);
  tool.stdin.on('error', () => undefined);
  const run = (...words: (string | number)[]) => void tool.stdin.write(`${words.join(' ')}\n`);
  const move = (x: number, y: number) => run('mousemove', screen().x + x, screen().y + y);

  return {
    screenSize: screen,
    move,
    press: () => run('mousedown', BUTTONS.left),
    release: () => run('mouseup', BUTTONS.left),
    drag: move,
    click: (button) => run('click', BUTTONS[button]),
    tap: (key, modifiers) => run('key', [...modifiers.map((name) => MODIFIERS[name]), keysym(key)].join('+')),
    close: () => void tool.stdin.end(),
  };
}
