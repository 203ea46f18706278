/*
 * Widens `Core` with the parts built around the windows. The imports are types only, so using
 * `Client` loads none of those modules.
 */
import type { Core } from './core';
import type { ComposerPictures } from './files/pictures';
import type { RecordingUpload } from './recording/recording-upload';
import type { SharingMode } from './windows/sharing-mode';
import type { WindowManager } from './windows/window-manager';

/** Shared by the parts of the main process. */
export interface Client extends Core {
  windows: WindowManager;
  sharing: SharingMode;
  composerPictures: ComposerPictures;
  recordingUpload: RecordingUpload;
}
