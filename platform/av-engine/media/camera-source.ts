/*
 * Opens a real or a drawn camera behind one interface, so its caller need not know which it has.
 * The device id decides: real ones come from `getUserMedia`, drawn ones from the picture
 * processor. A source is asked to `resize` before it is replaced; the caller stops it when it is
 * no longer needed.
 */
import { drawnNumber, isDrawn } from '../devices/catalog';
import type { PictureProcessor } from '../picture/processor';

export interface CaptureSize {
  width: number;
  height: number;
  framesPerSecond: number;
}

/** An open camera, real or drawn. */
export interface CameraSource {
  readonly deviceId: string;
  readonly track: MediaStreamTrack;
  size(): { width: number; height: number };
  /** False: it has to be opened anew. */
  resize(size: CaptureSize): Promise<boolean>;
  stop(): void;
}

/**
 * Only `ideal` values, so a camera without that size opens with a near one instead of failing.
 */
const constraintsOf = ({ width, height, framesPerSecond }: CaptureSize): MediaTrackConstraints => ({
  width: { ideal: width },
  height: { ideal: height },
  frameRate: { ideal: framesPerSecond },
});

export async function openCamera(
  deviceId: string,
  size: CaptureSize,
  processor: PictureProcessor,
  label: () => string,
): Promise<CameraSource> {
  return isDrawn(deviceId) ? drawnCamera(deviceId, size, processor, label) : realCamera(deviceId, size);
}

async function realCamera(deviceId: string, size: CaptureSize): Promise<CameraSource> {
  // With `exact` the browser fails rather than opening a different camera.
  const video: MediaTrackConstraints = { ...constraintsOf(size), deviceId: { exact: deviceId } };
  const stream = await navigator.mediaDevices.getUserMedia({ video });
  const track = stream.getVideoTracks()[0]!;
  let current = size;
  return {
    deviceId,
    track,
    // The size really delivered, which may differ from the wanted one.
    size: () => ({
      width: track.getSettings().width ?? size.width,
      height: track.getSettings().height ?? size.height,
    }),
    async resize(next) {
      // `current` is set after the wait, so a size that could not be applied is tried again.
      if (JSON.stringify(next) !== JSON.stringify(current)) await track.applyConstraints(constraintsOf(next));
      current = next;
      return true;
    },
    stop: () => track.stop(),
  };
}

/** Labelled with the user id, which is known only once a room is entered. */
function drawnCamera(
  deviceId: string,
  size: CaptureSize,
  processor: PictureProcessor,
  label: () => string,
): CameraSource {
  // The label is part of the key: once `label` answers differently, `resize` gives false even for
  // the same size, and the picture is drawn anew with the new name.
  const keyOf = (next: CaptureSize) => JSON.stringify([label(), next]);
  const key = keyOf(size);
  const order = { ...size, label: label() || 'Camera', number: drawnNumber(deviceId) };
  const { track, stop } = processor.draw(order);
  return { deviceId, track, size: () => size, resize: async (next) => keyOf(next) === key, stop };
}
