import { h5PreviewChannels } from './h5-preview/h5-preview-channels';
import { screenshotChannels } from './screenshots/screenshot-channels';
import { recordingChannels } from './recording/recording-channels';
import { updateChannels } from './updates/update-channels';
import { fileChannels } from './channels/file-channels';
import type { ChannelPartFactory } from './channel-part';
import { imageViewerChannels } from './channels/image-viewer-channels';
import { robotChannels } from './channels/robot-channels';
import { settingsChannels } from './channels/settings-channels';
import { systemChannels } from './channels/system-channels';
import { windowChannels } from './channels/window-channels';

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
  updateChannels,
];
