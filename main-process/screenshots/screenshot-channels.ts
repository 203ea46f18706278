import type { ShellWindow } from '@platform/shell/contract';
import type { ChannelPart } from '../channels/hub';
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

  async function start(type?: string): Promise<void> {
    if (running) return;
    running = new Screenshot(client, target);
    try {
      await running.run(type, overlays);
    } finally {
      running = undefined;
      prepare();
    }
  }

  function stop(): void {
    running?.stop();
    follow(overlays.discard());
  }

  windows.on('opened', (page, window) => {
    if (page !== 'bigClass') return;
    target = window;
    window.on('ready', () => setTimeout(prepare, PREPARE_AFTER_MS));
  });
  windows.on('closed', () => {
    if (!target?.isDestroyed()) return;
    target = undefined;
    stop();
  });
  shell.on('displays-changed', () => {
    stop();
    prepare();
  });

  return {
    messages: {
      open: (_sender, { name, type }) => (name === 'screenCapture' ? start(type) : undefined),
      async capture(_sender, { type, targetWinName }) {
        stop();
        target = type === 'init' && targetWinName ? windows.get(targetWinName) : undefined;
        if (type === 'init' && !target) await start();
      },
      captureReady: (overlay) => overlay.show(),
      captureEntered: (overlay) => overlay.focus(),
      getCaptureData: (_sender, dataUrl) => target?.send('getCaptureData', dataUrl),
      close(_sender, { name }) {
        if (name !== 'screenCapture') return;
        running?.stop();
        if (target && target === windows.get('entrance')) target.send('CaptureHide');
      },
    },
  };
}
