import { VideoResolution } from '@platform/av-engine/constants';

/** `share_record_conf` of the server. Missing and 0 values mean the defaults. */
export interface RecordingConfiguration {
  videoResolution?: number;
  videoFps?: number;
  /** kbit/s */
  videoBitrate?: number;
}

export interface RecordingSettings {
  width: number;
  height: number;
  fps: number;
  /** bit/s */
  videoBitrate: number;
}

const DEFAULT_SIZE = { width: 1280, height: 720 };

/** Parses the size from the name of the resolution constant. */
function sizeOf(resolution?: number) {
  const name = Object.entries(VideoResolution).find(([, value]) => value === resolution)?.[0];
  const [, width, height] = /_(\d+)_(\d+)$/.exec(name ?? '') ?? [];
  return width && height ? { width: Number(width), height: Number(height) } : DEFAULT_SIZE;
}

export const settingsOf = (given: RecordingConfiguration): RecordingSettings => ({
  ...sizeOf(given.videoResolution),
  fps: given.videoFps || 15,
  videoBitrate: (given.videoBitrate || 600) * 1000,
});
