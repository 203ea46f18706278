/*
 * Works out the encoder values for the camera, the second camera stream and the screen share, and
 * shapes them into parameters for the engine. encoderSettings lays a lesson's options over
 * DEFAULT_ENCODERS; cameraParams, smallStreamParams and screenParams then pick from the result
 * without changing it. All three ask for landscape.
 */
import {
  AudioQuality,
  VideoQosPreference,
  VideoResolution,
  VideoResolutionMode,
} from '@platform/av-engine/constants';
import type { VideoEncoderParams } from '@platform/av-engine';
import type { TrtcVideoOptions } from '../room-options';

/** The second camera stream always runs at this rate once the main one has changed. */
const SMALL_STREAM_FPS = 15;

/** Encoder values by use; bitrates in kbit/s. */
export const DEFAULT_ENCODERS = {
  smallVideoResolution: VideoResolution.TRTCVideoResolution_320_180 as number,
  smallVideoFps: 15,
  smallVideoBitrate: 100,
  smallVideoMinVideoBitrate: 100,
  bigVideoResolution: VideoResolution.TRTCVideoResolution_960_540 as number,
  bigVideoFps: 15,
  bigVideoBitrate: 600,
  bigVideoMinVideoBitrate: 100,
  screenCaptureResolution: VideoResolution.TRTCVideoResolution_1280_720 as number,
  screenCaptureFps: 15,
  screenCaptureBitrate: 1200,
  audioQuality: AudioQuality.TRTCAudioQualityDefault as number,
  videoQosPreference: VideoQosPreference.TRTCVideoQosPreferenceSmooth as number,
};
export type EncoderSettings = typeof DEFAULT_ENCODERS;

/** The lesson's configuration over the usual values; a 0 keeps the usual one. */
export function encoderSettings(options: TrtcVideoOptions): EncoderSettings {
  // A copy, because DEFAULT_ENCODERS is shared by its importers and must keep the usual values.
  const settings = { ...DEFAULT_ENCODERS };
  for (const name of Object.keys(settings) as (keyof EncoderSettings)[]) {
    // An absent option becomes NaN, which is falsy like 0, so the default stays; "800" for
    // bigVideoBitrate gives 800 in place of 600. Options with names outside DEFAULT_ENCODERS are
    // not read.
    const given = Number(options[name]);
    if (given) settings[name] = given;
  }
  return settings;
}

const landscape = VideoResolutionMode.TRTCVideoResolutionModeLandscape;

/**
 * The size is part of the property name: "big" reads bigVideoBitrate, 600 by default, and "small"
 * reads smallVideoBitrate, 100.
 */
export const cameraParams = (
  settings: EncoderSettings,
  size: 'small' | 'big',
  enableAdjustRes: boolean,
): VideoEncoderParams => ({
  videoResolution: settings[`${size}VideoResolution`],
  resMode: landscape,
  videoFps: settings[`${size}VideoFps`],
  videoBitrate: settings[`${size}VideoBitrate`],
  minVideoBitrate: settings[`${size}VideoMinVideoBitrate`],
  enableAdjustRes,
});

/**
 * A lesson's smallVideoFps has no effect here, only in cameraParams.
 */
export const smallStreamParams = (settings: EncoderSettings): VideoEncoderParams => ({
  videoResolution: settings.smallVideoResolution,
  resMode: landscape,
  videoFps: SMALL_STREAM_FPS,
  videoBitrate: settings.smallVideoBitrate,
});

export const screenParams = (settings: EncoderSettings): VideoEncoderParams => ({
  videoResolution: settings.screenCaptureResolution,
  resMode: landscape,
  videoFps: settings.screenCaptureFps,
  videoBitrate: settings.screenCaptureBitrate,
});
