import { appendFileSync } from 'node:fs';
import type { Size } from '@common/geometry';

export type MouseButton = 'left' | 'middle' | 'right';
/** In the order in which they are held. */
export type Modifier = 'command' | 'window' | 'shift' | 'alt' | 'control';

/** Injects mouse and keyboard input, one command after the other. */
export interface InputDriver {
  screenSize(): Size;
  move(x: number, y: number): void;
  press(): void;
  release(): void;
  drag(x: number, y: number): void;
  click(button: MouseButton): void;
  /** Names of `key-names.ts`. */
  tap(key: string, modifiers: Modifier[]): void;
  close(): void;
}

/** Test double that records commands in a file, for clients without a screen. */
export function createJournal(path: string, screenSize: () => Size): InputDriver {
  const write = (command: string, ...values: unknown[]) =>
    appendFileSync(path, `${JSON.stringify([command, ...values])}\n`, { mode: 0o600 });
  return {
    screenSize,
    move: (x, y) => write('move', x, y),
    press: () => write('press'),
    release: () => write('release'),
    drag: (x, y) => write('drag', x, y),
    click: (button) => write('click', button),
    tap: (key, modifiers) => write('tap', key, modifiers),
    close: () => undefined,
  };
}
