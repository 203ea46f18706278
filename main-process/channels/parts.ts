import { h5PreviewChannels } from '../h5-preview/h5-preview-channels';
import { screenshotChannels } from '../screenshots/screenshot-channels';
import { recordingChannels } from '../recording/recording-channels';
import { fileChannels } from './file-channels';
import type { ChannelPartFactory } from './hub';
import { imageViewerChannels } from './image-viewer-channels';
import { robotChannels } from './robot-channels';
import { settingsChannels } from './settings-channels';
import { systemChannels } from './system-channels';
import { windowChannels } from './window-channels';

/**
 * Everything that answers pages. A window with a life of its own (overlays, previews) brings its own
 * part: it may listen to messages that others handle too, and to `client.windows` for what opens and closes.
 */
export const CHANNEL_PARTS: ChannelPartFactory[] = [
  settingsChannels,
  systemChannels,
  windowChannels,
  fileChannels,
  imageViewerChannels,
  robotChannels,
  screenshotChannels,
  h5PreviewChannels,
  recordingChannels,
];
