import type { ChannelPart } from '../channel-part';
import type { Client } from '../client';
import { stopRecording } from '../windows/recording-window';

/** Captures of the class window for the recording page, which can't capture other windows itself. */
export function recordingChannels(client: Client): ChannelPart {
  const { windows } = client;
  // Covers closes that skip the page's own stop command.
  windows.on('closed', (page) => {
    if (page === 'bigClass') stopRecording(client);
  });
  return {
    requests: { classPicture: (_sender, ...wish) => windows.get('bigClass')?.nextPicture(...wish) },
  };
}
