import { filmText } from '../language/film-text';
import { isUndecodable } from '../utilities/undecodable';
import { isFilmMute } from './film-sound';

const LIMIT_MS = 10_000;
/** Somebody waits for it to be opened. */
const STORED_LIMIT_MS = 3_000;

/** One that opens slowly gets the benefit of the doubt, and so does a stored one (by its address) that doesn't come. */
export async function isFilmPlayable(source: Blob | string): Promise<boolean> {
  const film = document.createElement('video');
  const address = typeof source === 'string' ? source : URL.createObjectURL(source);
  const event = await new Promise<string>((resolve) => {
    for (const name of ['loadedmetadata', 'error']) film.addEventListener(name, () => resolve(name));
    setTimeout(() => resolve('late'), typeof source === 'string' ? STORED_LIMIT_MS : LIMIT_MS);
    film.src = address;
  });
  const isBroken = event === 'error' && typeof source !== 'string';
  const isPlayable = !isBroken && !isUndecodable(film);
  film.removeAttribute('src');
  if (typeof source !== 'string') URL.revokeObjectURL(address);
  return isPlayable;
}

/** Why a film can't be uploaded; nothing for one that plays. */
export async function refusalOfFilm(film: Blob): Promise<string | undefined> {
  if (!(await isFilmPlayable(film))) return filmText('unplayable');
  return (await isFilmMute(film)) ? filmText('mute') : undefined;
}
