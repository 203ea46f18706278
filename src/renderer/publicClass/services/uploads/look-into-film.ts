/**
 * Loads a film into a video element outside the page, reads its length and draws one frame as a
 * JPEG, and gives back what it has so far when a step fails.
 */
const LIMIT_MS = 10_000;
const COVER_AT_SECONDS = 1;
const COVER_QUALITY = 0.85;

const nextOf = (film: HTMLVideoElement, event: string) =>
  new Promise<void>((resolve, reject) => {
    film.addEventListener(event, () => resolve(), { once: true });
    film.addEventListener('error', () => reject(new Error('The film can’t be opened here')), { once: true });
    // Each wait has its own limit, so both together may take nearly 20 seconds. A timer that ends
    // after the event changes nothing.
    setTimeout(() => reject(new Error('The film opens too slowly')), LIMIT_MS);
  });

/** Length and a frame near the beginning, as a picture; neither of a film that opens too slowly. */
export async function lookIntoFilm(file: Blob): Promise<{ seconds: number; cover?: File }> {
  const film = document.createElement('video');
  const address = URL.createObjectURL(file);
  let seconds = 0;
  try {
    film.muted = true;
    film.preload = 'auto';
    film.src = address;
    await nextOf(film, 'loadedmetadata');
    if (Number.isFinite(film.duration)) seconds = film.duration;
    // A film of 0.4 seconds is sought at 0.4, one without a finite length at 0.
    film.currentTime = Math.min(COVER_AT_SECONDS, seconds);
    await nextOf(film, 'seeked');
    const canvas = new OffscreenCanvas(film.videoWidth, film.videoHeight);
    canvas.getContext('2d')!.drawImage(film, 0, 0);
    const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality: COVER_QUALITY });
    return { seconds, cover: new File([picture], 'cover.jpg', { type: picture.type }) };
  } catch {
    // A length read before the failure is kept; otherwise it is 0.
    return { seconds };
  } finally {
    // Makes the element let go of the film before its address is revoked.
    film.removeAttribute('src');
    film.load();
    URL.revokeObjectURL(address);
  }
}
