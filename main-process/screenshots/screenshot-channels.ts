import type { ShellWindow } from '@platform/shell/contract';
import type { ChannelPart } from '../channel-part';
import type { Client } from '../client';
import { Overlays } from './overlays';
import { Screenshot } from './screenshot';

/** A class that has just opened has enough to do. */
const PREPARE_AFTER_MS = 3000;

/** Screenshots for the big class, which asks for them and gets the chosen region. */
export function screenshotChannels(client: Client): ChannelPart {
  const { shell, windows, follow } = client;
  const overlays = new Overlays(client);
  let target: ShellWindow | undefined;
  let running: Screenshot | undefined;

  function prepare(): void {
    if (target && !target.isDestroyed()) overlays.prepare();
  }

  async function start(receiver: ShellWindow | undefined, type?: string): Promise<void> {
    if (running) return;
    running = new Screenshot(client, receiver);
    try {
      await running.run(type, overlays);
    } finally {
      running = undefined;
      windows.send('bigClass', 'captureEnded');
      prepare();
    }
  }

  /** The overlays belong to displays or to a class that are no more. */
  async function clear(): Promise<void> {
    running?.stop();
    await overlays.discard();
  }

  windows.on('opened', (page, window) => {
    if (page !== 'bigClass') return;
    target = window;
    window.on('ready', () => setTimeout(prepare, PREPARE_AFTER_MS));
  });
  windows.on('closed', () => {
    if (!target?.isDestroyed()) return;
    target = undefined;
    follow(clear());
  });
  shell.on('displays-changed', () => follow(clear().then(prepare)));

  return {
    messages: {
      open: (_sender, { name, type }) => (name === 'screenCapture' ? start(target, type) : undefined),
      /** Names the window that gets screenshots from now on; without one, this one becomes a file. */
      async capture(_sender, { type, targetWinName }) {
        if (type === 'close') await clear();
        else if (targetWinName) target = windows.get(targetWinName);
        else await start(undefined);
      },
      captureReady: (overlay) => overlay.show(),
      captureEntered: (overlay) => overlay.focus(),
      getCaptureData: (_sender, dataUrl) => running?.target?.send('getCaptureData', dataUrl),
      close(_sender, { name }) {
        if (name !== 'screenCapture') return;
        running?.stop();
        if (running?.target === windows.get('entrance')) windows.send('entrance', 'CaptureHide');
      },
    },
  };
}
