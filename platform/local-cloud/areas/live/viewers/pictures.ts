/*
 * Receives a picture from a viewer's page and answers with its address. The token in the header
 * names the owner, whose number of uploads is limited first; the bytes are then charged piece by
 * piece while the store reads them through `charged`. Whatever refuses the picture throws a
 * NotTaken, which the handler turns into a JSON answer with its status.
 */
import type { IncomingMessage } from 'node:http';
import { STORAGE_FULL } from '../../../../storage/wire';
import { VIEWER_PICTURES_PATH, VIEWER_TOKEN_HEADER } from '../../../../viewer/wire';
import type { CloudServices, RawHandler } from '../../../contract';
import { sendJson } from '../../../http/answer';
import { contentOf } from '../../../storage/objects';
import { createPictureStore, LARGEST_PICTURE_BYTES } from '../../../storage/pictures';
import { find } from '../../../world/find';

/**
 * Carries an HTTP status up to the handler's catch; other errors are thrown on from there.
 */
class NotTaken extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** Takes the pictures that viewers send. */
export function viewerPictures(services: CloudServices): RawHandler {
  const { world, rates } = services;
  const storePicture = createPictureStore(services);

  /** Who has logged in counts alone. */
  function mayStore(owner: string, bytes: number): boolean {
    const person = find(world.data.people, owner);
    // An owner without a record in `people` is charged here as well, under his own id.
    if (!person?.is_guest) return rates.take('storedByte', owner, bytes);
    // Guests share the allowance of the first live that lists them as viewers, so new guest
    // identities bring no extra room. A guest in no live may store nothing.
    const live = Object.values(world.data.lives).find(({ studio }) => studio?.viewers[person.real_user_id]);
    return live !== undefined && rates.take('guestByte', live.alive_id, bytes);
  }

  /** Charges what has come: pictures that are only announced would use up what all viewers may store. */
  async function* charged(request: IncomingMessage, owner: string): AsyncGenerator<Buffer> {
    let size = 0;
    for await (const piece of contentOf(request)) {
      size += piece.length;
      // Checked before charging, so the piece that crosses the limit costs nothing; the pieces
      // before it have been charged already.
      if (size > LARGEST_PICTURE_BYTES) throw new NotTaken(400, 'This picture is too large');
      if (!mayStore(owner, piece.length))
        throw new NotTaken(STORAGE_FULL, 'Enough pictures are stored for now');
      yield piece;
    }
  }

  return async (request, response, { pathname }) => {
    if (pathname !== VIEWER_PICTURES_PATH || request.method !== 'POST') return false;
    const owner = world.sessionOwner(String(request.headers[VIEWER_TOKEN_HEADER] ?? ''));
    try {
      // Without an owner there is nobody to charge, so this comes before both limits.
      if (!owner) throw new NotTaken(403, 'Nobody is known by this token');
      if (!rates.take('picture', owner)) throw new NotTaken(429, 'Too many pictures');
      const url = await storePicture('viewers', charged(request, owner));
      if (!url) throw new NotTaken(400, 'This is no picture');
      sendJson(response, { url });
    } catch (error) {
      // The sender has gone, so nobody is left to answer, but the request still counts as handled.
      if (response.destroyed) return true;
      if (!(error instanceof NotTaken)) throw error;
      // Browsers read the answer once they have sent everything.
      request.resume();
      sendJson(response, { message: error.message }, error.status);
    }
    return true;
  };
}
