import type { PageName } from '@common/pages';
import type { ChannelPart } from '../channel-part';
import type { Client } from '../client';
import { stopRecording } from '../windows/recording-window';

/** Captures of the class window for the recording page, which can't capture other windows itself. */
export function recordingChannels(client: Client): ChannelPart {
  const { windows, recordingUpload } = client;
  // Covers closes that skip the page's own stop command.
  windows.on('closed', (page) => {
    if (page === 'bigClass') stopRecording(client);
  });
  // The recording window is gone, so nothing is uploaded any more.
  for (const event of ['gone', 'closed'] as const) {
    windows.on(event, (page: PageName) => page === 'shareRecord' && recordingUpload.changed(false));
  }
  client.shell.on('ended', () => recordingUpload.changed(false));
  return {
    messages: { recordingUpload: (_sender, isRunning) => recordingUpload.changed(isRunning) },
    requests: { classPicture: (_sender, ...wish) => windows.get('bigClass')?.nextPicture(...wish) },
  };
}
