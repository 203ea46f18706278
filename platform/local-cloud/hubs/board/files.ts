/*
 * Keeps board pictures on disk under names made from their content, and turns uploaded documents
 * into pages in the background. A POST without a name stores or converts, and its answer holds the
 * address to ask next. For a picture that address yields the file, for a document the state of its
 * conversion. These states are in memory, so ids from before a restart are unknown.
 */
import { createHash, randomUUID } from 'node:crypto';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import { existsSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { STORAGE_FULL } from '../../../storage/wire';
import type { TranscodeState } from '../../../whiteboard/wire';
import type { CloudServices } from '../../contract';
import { sendJson } from '../../http/answer';
import { readBody } from '../../http/body';
import { mediaType, sendFile } from '../../http/file';
import { checkDiskRoom } from '../../storage/disk-room';
import { LARGEST_PICTURE_BYTES } from '../../storage/pictures';
import { hasPages, isSlides, transcoderOf } from '../../transcoding/transcoder';
import type { Member } from '../../world/room-model';
import { studentOf } from '../rights/class-members';

const LARGEST_FILE_BYTES = 64 * 1024 * 1024;
/**
 * Looked up by the exact header value, so a type with parameters after it finds no ending and is
 * refused.
 */
const PICTURE_ENDINGS: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/bmp': 'bmp',
  'image/svg+xml': 'svg',
};

interface FileAddress {
  kind: string;
  name: string | undefined;
  /** Whoever reads a picture may be unknown. */
  userId: string | undefined;
}

/** Stores pictures for boards, and converts documents to page pictures. */
export function createBoardFiles(services: CloudServices) {
  const { dataFolder, origin, log, world, rates } = services;
  const folder = join(dataFolder, 'boards', 'pictures');
  const transcoder = transcoderOf(services);
  // Each entry is the same object that the conversion later changes, so a client that asks again
  // sees its progress without a further write to the map.
  const tasks = new Map<string, TranscodeState>();

  async function storePicture(
    request: IncomingMessage,
    response: ServerResponse,
    address: URL,
    student: Member | undefined,
  ) {
    const ending = PICTURE_ENDINGS[request.headers['content-type'] ?? ''];
    // The ending for SVG is open to uploaders who are not found as students.
    if (!ending || (student && ending === 'svg'))
      return sendJson(response, { message: 'Only pictures can be put on the board' }, 415);
    // The limit depends on the uploader: students have the one for pictures, everyone else the
    // larger one for files.
    const picture = await readBody(request, student ? LARGEST_PICTURE_BYTES : LARGEST_FILE_BYTES);
    // Whoever is in several classes stores no more than others.
    if (student && !rates.take('storedByte', student.unionid, picture.length))
      return sendJson(response, { message: 'This person has stored enough for now' }, STORAGE_FULL);
    // The same bytes with the same type give the same name, so a repeated upload replaces a file
    // with its equal and returns the same address.
    const name = `${createHash('sha256').update(picture).digest('hex').slice(0, 32)}.${ending}`;
    await mkdir(folder, { recursive: true });
    // Write to a temporary file, then rename: readers never see a partial file.
    const unfinished = join(folder, randomUUID());
    await writeFile(unfinished, picture);
    // Both paths lie in one folder, hence on one file system, which a rename needs.
    await rename(unfinished, join(folder, name));
    sendJson(response, { url: `${origin()}${address.pathname}/${name}` });
  }

  async function sendPicture(request: IncomingMessage, response: ServerResponse, name: string) {
    const path = join(folder, name);
    if (!existsSync(path)) return sendJson(response, { message: 'No such picture' }, 404);
    // Browsers may keep the picture for a year without asking again, because other content would
    // have another name.
    response.setHeader('Cache-Control', 'public, max-age=31536000, immutable');
    await sendFile(request, response, path, mediaType(name));
  }

  async function convert(request: IncomingMessage, response: ServerResponse, address: URL) {
    const name = address.searchParams.get('name') ?? '';
    if (!hasPages(name)) return sendJson(response, { message: 'Only documents have pages' }, 415);
    const bytes = new Uint8Array(await readBody(request, LARGEST_FILE_BYTES));
    const id = `board_${randomUUID().replaceAll('-', '')}`;
    const task: TranscodeState = {
      status: 'PROCESSING',
      progress: 0,
      resultUrl: '',
      pages: 0,
      resolution: '',
    };
    // Entered before the answer goes out, so the client's first question about this id already
    // finds it.
    tasks.set(id, task);
    // Not awaited: the client gets its address at once and asks there for the result. The second
    // handler also keeps a failed conversion from becoming an unhandled rejection.
    transcoder.storePages(id, bytes).then(
      ({ steps, width, height }) => {
        // Slides lead to a page that can be opened, other documents to the folder of their
        // pictures.
        const end = isSlides(name) ? 'h5/index.html' : 'picture/';
        const resultUrl = `${origin()}/local/pages/${id}/${end}`;
        // All fields change in one step, so nobody reads FINISHED with an empty address or no
        // pages.
        Object.assign(task, {
          status: 'FINISHED',
          progress: 100,
          pages: steps.length,
          resolution: `${width}x${height}`,
          resultUrl,
        });
      },
      (error) => {
        log('warn', `Pages of ${name}: ${error}`);
        // The progress and the empty result stay as they were; the status alone tells of the
        // failure.
        task.status = 'ERROR';
      },
    );
    sendJson(response, { url: `${origin()}${address.pathname}/${id}` });
  }

  return {
    async answer(
      request: IncomingMessage,
      response: ServerResponse,
      address: URL,
      { kind, name, userId = '' }: FileAddress,
    ) {
      if (request.method === 'POST' && !name) {
        // Awaited before the body is read, for pictures and documents alike.
        await checkDiskRoom(dataFolder);
        if (kind === 'files')
          await storePicture(request, response, address, studentOf(world, userId)?.member);
        else await convert(request, response, address);
      } else if (kind === 'files' && name) {
        await sendPicture(request, response, name);
      } else {
        // A POST that names a document also ends here and gets its state, because only one without
        // a name creates something.
        const task = tasks.get(name ?? '');
        sendJson(response, task ?? { message: 'No such document' }, task ? 200 : 404);
      }
    },
  };
}
