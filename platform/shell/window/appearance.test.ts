/*
 * Checks, with a stub frame that merely stores its state, how a request to hide and the actual
 * state of a window interact.
 */
import { expect, test } from 'vitest';
import { Appearance } from './appearance';
import type { ToolWindow } from '../desktop-tool';
import type { Frame, FrameState } from './frame';
import { WindowEmitter } from './window-emitter';

test.each([
  ['stays hidden where the system hides it', { hide: async () => undefined }, false],
  ['counts as shown where it can only be fetched from the taskbar', undefined, true],
])('a minimised window that is hidden and changes its state %s', async (_name, tool, isVisible) => {
  const frame = {
    state: 'minimized' as FrameState,
    setState: async (state: FrameState) => void (frame.state = state),
  };
  const appearance = new Appearance(frame as Frame, tool as ToolWindow | undefined, new WindowEmitter());
  // Set by hand, because hide() records only that the window is away, not the request.
  appearance.hidden = true;
  await appearance.hide();
  // Imitates a change from outside. With a tool it is ignored; without one it means the user
  // fetched the window, which clears hidden.
  frame.state = 'normal';
  appearance.frameChanged({ before: 'minimized', after: 'normal', moved: false, resized: false });
  expect(appearance.isVisible).toBe(isVisible);
});

test('a window that is to be hidden first does what was asked for before', async () => {
  const frame = {
    state: 'maximized' as FrameState,
    setState: async (state: FrameState) => void (frame.state = state),
  };
  const appearance = new Appearance(frame as Frame, undefined, new WindowEmitter());
  // Only requested: hide() hasn't run, so leave() still acts on the frame itself.
  appearance.hidden = true;
  await appearance.leave('maximized');
  expect(frame.state).toBe('normal');
});
