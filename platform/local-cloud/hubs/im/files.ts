/*
 * Stores uploaded files under random names in one folder and serves them at the address that the
 * upload returned. An upload passes the signature, the sender's right to send and the disk check,
 * and for students also size, budget and kind, before anything is written; a download needs just
 * the name. The handler returns true once it has answered, and false for requests that aren't its
 * own.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isStudentId } from '@common/member-ids';
import { FILE_HEADERS, IM_FILES_PATH, type UploadedFile } from '../../../im/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices, RawHandler } from '../../contract';
import { sendJson } from '../../http/answer';
import { readBody } from '../../http/body';
import { sendBody } from '../../http/page';
import { bytesOnDisk } from '../../rates';
import { checkDiskRoom } from '../../storage/disk-room';
import type { Live } from '../../world/model';
import { mayBeShown } from '../rights/class-chat';
import { teachesIn } from '../rights/may-enter';

/**
 * The form of 16 random bytes in hex. Nothing else gets as far as `join`, so a name with slashes
 * or dots can't lead out of the folder.
 */
const NAME = /^[0-9a-f]{32}$/;
/** Everybody in the class loads it. The longest drawing that a student can store fits in, whatever its letters. */
const LARGEST_OF_STUDENT_BYTES = 32 * 1024;

/** Storage for the files of file messages. Messages are not kept, so it is emptied at each start. */
export function createImFiles({ dataFolder, signatures, origin, world, rates }: CloudServices): RawHandler {
  const teaches = (userId: string) => (live: Live) => teachesIn(world, live, userId);
  const folder = join(dataFolder, 'im-files');
  const ready = rm(folder, { recursive: true, force: true }).then(() => mkdir(folder, { recursive: true }));
  // A failure is reported by the first upload, which awaits `ready`.
  ready.catch(() => {});

  return async (request, response, { pathname }) => {
    if (pathname === IM_FILES_PATH && request.method === 'POST') {
      const [app, user, signature] = [FILE_HEADERS.app, FILE_HEADERS.user, FILE_HEADERS.signature].map(
        (name) => String(request.headers[name] ?? ''),
      );
      if (!signatures.verify(app!, user!, signature!)) {
        sendJson(response, { message: 'The signature is not valid' }, 403);
        return true;
      }
      // The request doesn't say which live it is for, so teaching in one of them is enough.
      if (app === PUBLIC_CLASS_APP_ID && !Object.values(world.data.lives).some(teaches(user!))) {
        sendJson(response, { message: 'Viewers send no files' }, 403);
        return true;
      }
      await ready;
      await checkDiskRoom(folder);
      const name = randomBytes(16).toString('hex');
      const isStudent = isStudentId(user!);
      const content = await readBody(request, isStudent ? LARGEST_OF_STUDENT_BYTES : undefined);
      // The charge needs the real length, so it comes after the body is read. The key holds the
      // user, which gives each student a separate budget.
      if (isStudent && !rates.take('drawnByte', `files ${user}`, bytesOnDisk(content.length))) {
        sendJson(response, { message: 'Too many drawings' }, 429);
        return true;
      }
      // Comes after the charge, so refused pictures use up the budget too.
      if (isStudent && !mayBeShown(world, user!, content.toString())) {
        sendJson(response, { message: 'Pictures of this kind cannot be sent' }, 415);
        return true;
      }
      await writeFile(join(folder, name), content);
      sendJson(response, { url: `${origin()}${IM_FILES_PATH}/${name}` } satisfies UploadedFile);
      return true;
    }
    if (!pathname.startsWith(`${IM_FILES_PATH}/`)) return false;
    const name = pathname.slice(IM_FILES_PATH.length + 1);
    // A malformed name and a failed read both end as 404. An empty file is still found, since an
    // empty buffer is truthy.
    const content = NAME.test(name) && (await readFile(join(folder, name)).catch(() => undefined));
    if (content) sendBody(response, 'application/octet-stream', content);
    else sendJson(response, { message: 'There is no such file' }, 404);
    return true;
  };
}
