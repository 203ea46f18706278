const LIMIT_MS = 10_000;

/**
 * False for a film whose pictures browsers can't decode, like HEVC, which many phones record: only its sound would
 * play. One that opens slowly gets the benefit of the doubt.
 */
export async function isFilmPlayable(file: Blob): Promise<boolean> {
  const film = document.createElement('video');
  const address = URL.createObjectURL(file);
  const event = await new Promise<string>((resolve) => {
    for (const name of ['loadedmetadata', 'error']) film.addEventListener(name, () => resolve(name));
    setTimeout(() => resolve('late'), LIMIT_MS);
    film.src = address;
  });
  const isPlayable = event === 'late' || (event === 'loadedmetadata' && film.videoWidth > 0);
  film.removeAttribute('src');
  URL.revokeObjectURL(address);
  return isPlayable;
}
