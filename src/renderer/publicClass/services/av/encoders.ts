/*
 * Turns a definition level into encoder parameters for the camera, for a shared screen and for the
 * camera beside other content. A table row gives bitrate and resolution, and `toParams` adds the
 * rest, with 30 frames per second at level 3 and 24 otherwise.
 */
import { VideoResolution, VideoResolutionMode } from '@platform/av-engine/constants';
import type { VideoEncoderParams } from '@platform/av-engine';

const USUAL_FPS = 24;
const HIGHEST_FPS = 30;
const HIGHEST_LEVEL = 3;

type Row = [bitrate: number, resolution: VideoResolution];
const {
  TRTCVideoResolution_640_360: SMALL,
  TRTCVideoResolution_960_540: MEDIUM,
  TRTCVideoResolution_1280_720: LARGE,
  TRTCVideoResolution_1920_1080: FULL,
} = VideoResolution;

/** By definition level; kbit/s. */
const CAMERA: Row[] = [
  [400, SMALL],
  [800, SMALL],
  [1200, MEDIUM],
  [1600, LARGE],
];
const SCREEN: Row[] = [
  [800, SMALL],
  [1200, LARGE],
  [1800, LARGE],
  [2800, FULL],
];
const CAMERA_BESIDE: Row = [400, SMALL];

function toParams([videoBitrate, videoResolution]: Row, level: number): VideoEncoderParams {
  return {
    videoResolution,
    resMode: VideoResolutionMode.TRTCVideoResolutionModeLandscape,
    videoFps: level === HIGHEST_LEVEL ? HIGHEST_FPS : USUAL_FPS,
    videoBitrate,
    minVideoBitrate: videoBitrate / 2,
    enableAdjustRes: false,
  };
}

/**
 * A level without a row falls back to row 2: level 7 gives the camera 1200 kbit/s at 960 × 540
 * and, not being level 3, 24 frames per second.
 */
const rowOf = (rows: Row[], level: number) => rows[level] ?? rows[2]!;

export const cameraParams = (level: number) => toParams(rowOf(CAMERA, level), level);
export const screenParams = (level: number) => toParams(rowOf(SCREEN, level), level);
/** The camera is a small part of the picture. */
export const besideParams = (level: number): VideoEncoderParams => ({
  ...toParams(CAMERA_BESIDE, level),
  minVideoBitrate: 0,
});
