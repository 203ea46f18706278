/*
 * Answers the whiteboards' requests: reading and adding records, storing and showing pictures. The
 * raw handler splits the address and passes the request to answerRecords, storePicture or
 * showPicture; the first two check the member's signature before anything else. Histories are
 * opened at the first request for a class and then shared by later ones. The test hook sets faults
 * that the same handlers look up, and reads or clears a history directly.
 */
import { createHash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { BOARD_HEADERS, type SyncRecord } from '../../whiteboard/wire';
import type { AreaFactory } from '../contract';
import { sendJson } from '../http/answer';
import { readBody } from '../http/body';
import { BoardHistory, withoutVoid } from './board-history';

const LARGEST_PICTURE_BYTES = 32 * 1024 * 1024;
/**
 * Used in both directions: from type to ending when a picture is stored, from ending to type when
 * it is shown. An ending may therefore stand here only once.
 */
const PICTURE_TYPES: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/bmp': 'bmp',
};
const VIDEO_STATE = 701;
const LASER = 13;
/**
 * The groups are the class id, the kind and, for a picture, a name of 32 hex digits with an
 * ending, which is the form storePicture gives.
 */
const ADDRESS = /^\/local\/board\/([^/]+)\/(records|files)(?:\/([0-9a-f]{32}\.[a-z]+))?$/;

interface Member {
  appId: string;
  userId: string;
}

/** The members' own records count; who draws is told by the signature, never by the record. */
export function acceptable(records: unknown, userId: string): SyncRecord[] {
  if (!Array.isArray(records)) return [];
  return (records as SyncRecord[])
    .filter((record) => {
      const actions = record?.value?.actions;
      if (!Array.isArray(record?.seq) || !Array.isArray(actions) || actions.length === 0) return false;
      // One such action drops the whole record, whatever else it holds. This goes for every user,
      // the next rule only for ids containing "lu_".
      if (actions.some(({ action }) => action === LASER)) return false;
      return !(userId.includes('lu_') && actions.some(({ action }) => action === VIDEO_STATE));
    })
    .map(({ seq, value }) => ({ seq, value: { ...value, operator: userId } }));
}

/** History and pictures of the whiteboards. */
export const createBoardHub: AreaFactory = ({ signatures, dataFolder, origin, log, world }) => {
  const folder = join(dataFolder, 'boards');
  const histories = new Map<string, Promise<BoardHistory>>();
  // A fault for a user or an address is used up by one request; the delay stays until it is set to
  // 0.
  const faults = { users: new Map<string, number>(), delay: 0, addresses: new Set<string>() };

  function historyOf(appId: string, classId: string): Promise<BoardHistory> {
    // The line break keeps app 1 with class 23 apart from app 12 with class 3. The hash makes a
    // file name of fixed length, whatever characters the ids contain.
    const name = createHash('sha256').update(`${appId}\n${classId}`).digest('hex').slice(0, 32);
    // The map holds the promise, not its result, so requests that arrive while the file is still
    // being read share one history instead of opening two on the same file.
    let history = histories.get(name);
    if (!history) {
      history = BoardHistory.open(folder, name, (error) => log('error', `Board history: ${error}`));
      histories.set(name, history);
    }
    return history;
  }

  function memberOf({ headers }: IncomingMessage): Member | undefined {
    const text = (name: string) => String(headers[name] ?? '');
    const appId = text(BOARD_HEADERS.appId);
    // The header carries the id percent-encoded, and the signature is checked against the decoded
    // one.
    const userId = decodeURIComponent(text(BOARD_HEADERS.userId));
    return signatures.verify(appId, userId, text(BOARD_HEADERS.signature)) ? { appId, userId } : undefined;
  }

  async function answerRecords(
    request: IncomingMessage,
    response: ServerResponse,
    classId: string,
    after: number,
  ): Promise<void> {
    const member = memberOf(request);
    if (!member) return sendJson(response, { message: 'The signature is not valid' }, 403);
    const history = await historyOf(member.appId, classId);
    if (request.method === 'POST') {
      const { records } = JSON.parse((await readBody(request)).toString('utf8')) as { records?: unknown };
      history.add(acceptable(records, member.userId), world.now());
      return sendJson(response, { last: history.last });
    }
    // Delay and failure concern reading only, as a POST has been answered by now.
    if (faults.delay > 0) await new Promise((resolve) => setTimeout(resolve, faults.delay));
    const failure = faults.users.get(member.userId);
    if (failure) {
      faults.users.delete(member.userId);
      return sendJson(response, { message: 'The history cannot be read' }, failure);
    }
    const { records } = history;
    // With after at 40 and records up to 43, the answer holds 41 to 43 just as they are. Without
    // it, a newcomer gets the history less its void records.
    sendJson(response, {
      records: after > 0 ? records.filter(({ n }) => n > after) : withoutVoid(records),
      last: history.last,
      now: world.now(),
    });
  }

  async function storePicture(request: IncomingMessage, response: ServerResponse, classId: string) {
    if (!memberOf(request)) return sendJson(response, { message: 'The signature is not valid' }, 403);
    // The type has to match exactly, so one with parameters behind it is refused too.
    const ending = PICTURE_TYPES[request.headers['content-type'] ?? ''];
    if (!ending) return sendJson(response, { message: 'Only pictures can be put on the board' }, 415);
    const picture = await readBody(request, LARGEST_PICTURE_BYTES);
    // Named after its content: the same picture sent twice ends up in the same file.
    const name = `${createHash('sha256').update(picture).digest('hex').slice(0, 32)}.${ending}`;
    await mkdir(join(folder, 'pictures'), { recursive: true });
    await writeFile(join(folder, 'pictures', name), picture);
    // The class id is still encoded as it was in the request's path, so it fits into the new
    // address unchanged.
    sendJson(response, { url: `${origin()}/local/board/${classId}/files/${name}` });
  }

  async function showPicture(response: ServerResponse, name: string): Promise<void> {
    // The name has to be in the folder's listing. A folder that cannot be read gives an empty list
    // and so a 404.
    const names = await readdir(join(folder, 'pictures')).catch(() => [] as string[]);
    if (!names.includes(name)) return sendJson(response, { message: 'No such picture' }, 404);
    const type = Object.entries(PICTURE_TYPES).find(([, ending]) => name.endsWith(ending))![0];
    // 31,536,000 seconds are 365 days. Browsers may keep a picture that long because other content
    // would get another name.
    response.writeHead(200, {
      'Content-Type': type,
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': 'public, max-age=31536000, immutable',
    });
    createReadStream(join(folder, 'pictures', name)).pipe(response);
  }

  return {
    raw: [
      async (request, response, address) => {
        // Compared with the full address including its query, so body.url has to be given in that
        // form.
        if (faults.addresses.delete(address.href)) {
          sendJson(response, { message: 'Failed as asked' }, 500);
          return true;
        }
        // Without a match the array is empty, kind is undefined and the handler returns false
        // without having answered.
        const [, classId = '', kind, name] = ADDRESS.exec(address.pathname) ?? [];
        if (!kind) return false;
        if (kind === 'records') {
          // A missing or unreadable number becomes 0, which asks for the history from the start.
          const after = Number(address.searchParams.get('after')) || 0;
          await answerRecords(request, response, decodeURIComponent(classId), after);
        } else if (name) await showPicture(response, name);
        else await storePicture(request, response, classId);
        return true;
      },
    ],
    testHooks: {
      async board(method, body, address) {
        const appId = body?.appId ?? address.searchParams.get('appId') ?? '';
        const classId = body?.classId ?? address.searchParams.get('classId') ?? '';
        // Tests see the records with the void ones still among them.
        if (method === 'GET') return { records: (await historyOf(appId, classId)).records };
        if (body.do === 'error') faults.users.set(body.userId, Number(body.code) || 500);
        else if (body.do === 'slow') faults.delay = Number(body.ms) || 0;
        else if (body.do === 'fail') faults.addresses.add(body.url);
        else if (body.do === 'clear') (await historyOf(appId, classId)).clear();
        else throw new Error(`No such action: ${body.do}`);
        return {};
      },
    },
  };
};
