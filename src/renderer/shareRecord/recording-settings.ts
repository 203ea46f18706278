import { VideoResolution } from '@platform/av-engine/constants';

/** `share_record_conf` of the server; what it leaves out, or gives as 0, has its usual value. */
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

const USUAL_SIZE = { width: 1280, height: 720 };

/** Sizes stand in the names of the resolutions. */
function sizeOf(resolution?: number) {
  const name = Object.entries(VideoResolution).find(([, value]) => value === resolution)?.[0];
  const [, width, height] = /_(\d+)_(\d+)$/.exec(name ?? '') ?? [];
  return width && height ? { width: Number(width), height: Number(height) } : USUAL_SIZE;
}

export const settingsOf = (given: RecordingConfiguration): RecordingSettings => ({
  ...sizeOf(given.videoResolution),
  fps: given.videoFps || 15,
  videoBitrate: (given.videoBitrate || 600) * 1000,
});
