/*
 * Builds the client on top of a finished core and connects it to the shell. The handlers object is
 * filled in place, so whoever passed it in sees the hub's handlers without getting them returned.
 */
import type { ShellHandlers } from '@platform/shell/contract';
import { CHANNEL_PARTS } from '../all-channels';
import { createHub } from '../channels/hub';
import type { Client } from '../client';
import type { Core } from '../core';
import { ComposerPictures } from '../files/pictures';
import { RecordingUpload } from '../recording/recording-upload';
import { SharingMode } from '../windows/sharing-mode';
import { WindowManager } from '../windows/window-manager';

/** Adds what answers pages, and fills the handlers that the shell calls for them. */
export function completeClient(core: Core, handlers: Partial<ShellHandlers>): Client {
  // Made before the client object, because SharingMode needs the same window manager.
  const windows = new WindowManager(core);
  const client: Client = {
    ...core,
    windows,
    recordingUpload: new RecordingUpload(),
    sharing: new SharingMode(windows),
    composerPictures: new ComposerPictures(
      core.folders.composerImages,
      core.readableFolders,
      core.pagesFolder,
    ),
  };
  // Comes last: the hub is created from the complete client.
  Object.assign(handlers, createHub(client, CHANNEL_PARTS));
  return client;
}
