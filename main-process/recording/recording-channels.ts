import type { Client } from '../client';
import type { ChannelPart } from '../channel-part';

/** The recording page has no window and can see no other one. */
export const recordingChannels = ({ windows }: Client): ChannelPart => ({
  requests: { classPicture: (_sender, ...wish) => windows.get('bigClass')?.nextPicture(...wish) },
});
