import { MaterialTypes, type MaterialType } from './kinds';

interface Measures {
  width?: number;
  height?: number;
  /** Seconds. */
  length?: number;
}

const LIMIT_MS = 10_000;

function createMedium(type: MaterialType): HTMLImageElement | HTMLMediaElement | undefined {
  if (type === MaterialTypes.PICTURE) return new Image();
  if (type === MaterialTypes.AUDIO) return document.createElement('audio');
  if (type === MaterialTypes.VIDEO) return document.createElement('video');
  return undefined;
}

function measuresOf(medium: HTMLElement): Measures {
  if (medium instanceof HTMLImageElement) {
    return { width: medium.naturalWidth, height: medium.naturalHeight };
  }
  if (medium instanceof HTMLVideoElement) {
    return { width: medium.videoWidth, height: medium.videoHeight, length: medium.duration };
  }
  return { length: (medium as HTMLAudioElement).duration };
}

/** Dimensions and duration of a stored file, as far as they are known within the time limit. */
export async function measureFile(address: string, type: MaterialType): Promise<Measures> {
  const medium = createMedium(type);
  if (!medium) return {};
  await new Promise<unknown>((resolve) => {
    for (const event of ['load', 'loadedmetadata', 'error']) medium.addEventListener(event, resolve);
    setTimeout(resolve, LIMIT_MS);
    medium.src = address;
  });
  const known = Object.entries(measuresOf(medium)).filter(([, value]) => value > 0 && Number.isFinite(value));
  // Cancels the download: a long video would be loaded to its end.
  medium.removeAttribute('src');
  return Object.fromEntries(known);
}
