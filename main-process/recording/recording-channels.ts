import type { Client } from '../client';
import type { ChannelPart } from '../channel-part';

/** Captures of the class window for the recording page, which can't capture other windows itself. */
export const recordingChannels = ({ windows }: Client): ChannelPart => ({
  requests: { classPicture: (_sender, ...wish) => windows.get('bigClass')?.nextPicture(...wish) },
});
