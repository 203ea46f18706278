/*
 * Opens a microphone as an audio node, either by capturing a real device or by generating a tone
 * for a drawn one. Both come back with a `stop`, which whoever opened the source has to call.
 */
import { drawnNumber, isDrawn } from '../devices/catalog';

export interface SoundProcessing {
  echoCancellation: boolean;
  noiseSuppression: boolean;
  autoGainControl: boolean;
}

/** An open microphone, real or drawn, as a node of the engine's sound. */
export interface MicrophoneSource {
  /** Device and processing that it was opened with. */
  readonly key: string;
  readonly node: AudioNode;
  readonly track?: MediaStreamTrack;
  stop(): void;
}

export async function openMicrophone(
  context: AudioContext,
  key: string,
  deviceId: string,
  processing: SoundProcessing,
  stereo: boolean,
): Promise<MicrophoneSource> {
  if (isDrawn(deviceId)) return { key, ...softTone(context, drawnNumber(deviceId)) };
  if (!deviceId) throw new DOMException('There is no microphone', 'NotFoundError');
  // `exact` makes the capture fail when the device is gone instead of taking another one; the
  // channel count is only ideal, so a mono microphone still opens for stereo.
  const audio = { deviceId: { exact: deviceId }, channelCount: { ideal: stereo ? 2 : 1 }, ...processing };
  const stream = await navigator.mediaDevices.getUserMedia({ audio });
  const track = stream.getAudioTracks()[0]!;
  const node = context.createMediaStreamSource(stream);
  return {
    key,
    node,
    track,
    stop() {
      node.disconnect();
      // Stopping a track this way fires no `ended` event, so listeners hear only of an end that
      // came from outside.
      track.stop();
    },
  };
}

const LOWEST_TONE_HERTZ = 196;

/** A tone whose volume rises and falls, so that volume meters move. */
function softTone(context: AudioContext, number: number) {
  const node = new GainNode(context, { gain: 0.08 });
  const tone = new OscillatorNode(context, { frequency: LOWEST_TONE_HERTZ * (1 + number / 4) });
  const swell = new OscillatorNode(context, { frequency: 0.5 });
  const depth = new GainNode(context, { gain: 0.07 });
  // The slow oscillator adds up to 0.07 either way to the gain of 0.08, which swings between 0.01
  // and 0.15 every two seconds.
  swell.connect(depth).connect(node.gain);
  tone.connect(node);
  tone.start();
  swell.start();
  return {
    node,
    stop() {
      tone.stop();
      swell.stop();
      node.disconnect();
    },
  };
}
