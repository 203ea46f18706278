import type { Client } from '../client';

/** Opens the hidden page that records classes; an existing one is destroyed first. */
export async function openRecordingWindow(client: Client): Promise<void> {
  const { windows, store, config } = client;
  await windows.get('shareRecord')?.destroy();
  const window = await windows.open('shareRecord');
  if (!window) return;
  store.setData({ shareRecordWindowId: window.contentId });
  if (config.read(['isOpenRecordClg']).isOpenRecordClg) await window.openDeveloperTools();
}

export function stopRecording(client: Client): void {
  client.windows.send('shareRecord', 'shareRecord', { type: 'stop', data: {} });
}
