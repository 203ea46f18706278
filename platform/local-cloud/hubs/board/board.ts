/*
 * Answers the whiteboard's requests under one address pattern: records, pictures and documents. A
 * request first passes the ordered test faults, then the check for a class that is over, then the
 * signature and the right to enter. Records go to a history that is opened once per class and
 * name, and the rest goes to the file store. Accepted records are numbered in memory first, and
 * the client gets its answer after the write to disk has been tried.
 */
import { createHash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { isStudentId } from '@common/member-ids';
import { BOARD_HEADERS, FORMER_HISTORY, readRecord, type SyncRecord } from '../../../whiteboard/wire';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import type { AreaFactory } from '../../contract';
import { sendJson } from '../../http/answer';
import { readBody } from '../../http/body';
import { createBoardFiles } from './files';
import { BoardHistory } from './history';
import { BoardTestHook } from './test-hook';
import { EarlyDrawings } from '../early-drawings';
import { looksOn, mayChange, mayDraw, mayRead } from '../rights/board-changes';
import { classNumberIn, mayEnter } from '../rights/may-enter';

/**
 * Records with this action are dropped before the history sees them, so they get no number and are
 * not in what later readers receive.
 */
const LASER = 13;
/** Far more than clients send at once. */
const LONGEST_PARCEL_BYTES = 1024 * 1024;
/**
 * The groups are the class id, still percent-encoded, the kind and an optional name.
 * "/local/board/c%201/files/ab12.png" gives "c%201", "files" and "ab12.png". A name can hold
 * neither a slash nor two dots, which matters because pictures are looked up by joining it to a
 * folder.
 */
const ADDRESS = /^\/local\/board\/([^/]+)\/(records|files|documents)(?:\/(\w+(?:\.[a-z]+)?))?$/;

/** Valid records that the member may send, with the operator set from the signature. */
function acceptable(
  records: unknown[],
  userId: string,
  nextClock: number,
  mayChange: (record: SyncRecord) => boolean,
): SyncRecord[] {
  return records
    .flatMap((record: any, index) => {
      // The operator comes after the spread, so it replaces whatever operator the client wrote.
      const value = { ...record?.value, operator: userId };
      // The index counts rejected records too: with nextClock 8, three records are read with 8, 9
      // and 10, even if the second is dropped.
      return readRecord({ seq: record?.seq, value }, nextClock + index) ?? [];
    })
    .filter((record) => record.value.actions[0].action !== LASER && mayChange(record));
}

/** Whiteboard server: history, pictures and document conversion. */
export const createBoardHub: AreaFactory = (services) => {
  const { signatures, dataFolder, log, world, rates } = services;
  /** The current one of each class. */
  const histories = new Map<string, { name: string; opened: Promise<BoardHistory> }>();
  const files = createBoardFiles(services);
  const testHook = new BoardTestHook(historyOf);
  const early = new EarlyDrawings(world);

  /** A class that is held again has another one. */
  function nameOf(appId: string, classId: string): string {
    // The number counts for one app only. When it changes, the name changes, and with it the
    // history.
    const number = appId === BIG_CLASS_APP_ID && classNumberIn(world, classId);
    const parts = [appId, classId, ...(number ? [number] : [])];
    // The line break keeps "ab" with "c" apart from "a" with "bc". The digest also makes a file
    // name of fixed length, whatever characters the class id holds.
    return createHash('sha256').update(parts.join('\n')).digest('hex').slice(0, 32);
  }

  // Keeps the promise rather than the opened history, so requests that arrive during the opening
  // share it. Two histories on one file would each give out their own record numbers. A changed
  // name replaces the entry in the map, while the former file stays on disk.
  function historyOf(appId: string, classId: string): Promise<BoardHistory> {
    const place = `${appId}\n${classId}`;
    const name = nameOf(appId, classId);
    const known = histories.get(place);
    if (known?.name === name) return known.opened;
    const folder = join(dataFolder, 'boards');
    const opened = BoardHistory.open(folder, name, (error) => log('error', `Board history: ${error}`));
    histories.set(place, { name, opened });
    return opened;
  }

  // Takes the class id still encoded. A wrong signature, a class that the member may not enter and
  // a malformed percent sequence all end as undefined, which the caller answers with 403 unless a
  // named picture is asked for.
  function memberOf(
    { headers }: IncomingMessage,
    classId: string,
  ): { appId: string; userId: string } | undefined {
    const text = (name: string) => String(headers[name] ?? '');
    const appId = text(BOARD_HEADERS.appId);
    try {
      const userId = decodeURIComponent(text(BOARD_HEADERS.userId));
      const isKnown = signatures.verify(appId, userId, text(BOARD_HEADERS.signature));
      return isKnown && mayEnter(world, appId, decodeURIComponent(classId), userId, 'board')
        ? { appId, userId }
        : undefined;
    } catch {
      return undefined;
    }
  }

  // The bytes are asked for only once the number of records has been granted.
  const mayWrite = (userId: string, records: number, bytes: number) =>
    rates.take('flow', `board ${userId}`, records) && rates.take('drawnByte', userId, bytes);

  // Anyone but a student passes at once. For a student the kind and the right to draw come first,
  // so a refused document doesn't touch the picture allowance.
  const mayAdd = (userId: string, kind: string) =>
    !isStudentId(userId) ||
    (kind === 'files' && mayDraw(world, userId) && rates.take('picture', `board ${userId}`));

  async function answerRecords(
    request: IncomingMessage,
    response: ServerResponse,
    { appId, userId }: { appId: string; userId: string },
    classId: string,
    { searchParams }: URL,
  ): Promise<void> {
    const history = await historyOf(appId, classId);
    if (request.method === 'POST') {
      if (looksOn(world, classId, { appId, userId })) {
        // An onlooker's records are not even read from the request. The empty addition yields the
        // current last number, so the answer looks like that of a normal parcel.
        return sendJson(response, { last: history.add([], world.now()) });
      }
      let records: unknown[];
      const limit = isStudentId(userId) ? LONGEST_PARCEL_BYTES : undefined;
      // A body that fails or is too long becomes an empty one, which JSON.parse rejects below, so
      // it ends as a 400.
      const body = await readBody(request, limit).catch(() => Buffer.alloc(0));
      try {
        ({ records } = JSON.parse(body.toString('utf8')));
        if (!Array.isArray(records)) throw new TypeError('No list');
      } catch {
        return sendJson(response, { message: 'The records cannot be read' }, 400);
      }
      // The client sends them again later.
      if (isStudentId(userId) && !mayWrite(userId, records.length, body.length)) {
        return sendJson(response, { message: 'Too many records a second' }, 503);
      }
      const isAllowed = mayChange(services, userId);
      // Nothing is awaited between reading nextClock and adding, so no other request can add
      // records with these clocks in between.
      const added = acceptable(records, userId, history.nextClock, isAllowed);
      const isEarly = !mayDraw(world, userId);
      // Records of a student who may not draw yet are set aside here and not added, so they don't
      // raise the last number in the answer.
      if (isEarly) early.keep(history, userId, added);
      const last = history.add(isEarly ? [] : added, world.now());
      // The client sends them again later, here too.
      if (!(await history.stored())) return sendJson(response, { message: 'Nothing can be stored' }, 503);
      // This number was taken before the wait for the disk, so it doesn't count records that
      // others added meanwhile.
      return sendJson(response, { last });
    }
    // Stands after the branch for POST, so ordered errors and delays affect reading alone.
    const fault = await testHook.faultOf(userId);
    if (fault) return sendJson(response, { code: fault, message: 'Failed as asked' }, 500);
    // Records that are held back count as unread.
    const isOpen = mayRead(world, classId, { appId, userId });
    // A missing or unreadable number becomes 0, which asks for the whole history in its shortened
    // form.
    const after = Number(searchParams.get('after')) || 0;
    // Someone at record 12 who may not read yet gets 12 back, even if the history has reached 30,
    // and so asks for 13 onwards next time.
    const answer = isOpen ? history.read(after) : { records: [], last: after };
    sendJson(response, { ...answer, now: world.now(), history: history.name });
  }

  return {
    raw: [
      async (request, response, address) => {
        if (testHook.fails(address)) {
          sendJson(response, { message: 'Failed as asked' }, 500);
          return true;
        }
        // Without a match the kind is undefined, and false tells the caller that this request was
        // not handled here.
        const [, classId = '', kind, name] = ADDRESS.exec(address.pathname) ?? [];
        if (!kind) return false;
        const known = address.searchParams.get('history');
        if (known && known !== nameOf(String(request.headers[BOARD_HEADERS.appId]), classId)) {
          // A computer can sleep until the next class. Its user may not be let in there yet, and learns this all the same.
          request.resume();
          sendJson(response, { code: FORMER_HISTORY, message: 'This class is over' }, FORMER_HISTORY);
          return true;
        }
        const member = memberOf(request, classId);
        // <img> elements send no headers, so reading needs no signature; the names cannot be guessed.
        if (!member && !(kind === 'files' && name)) {
          sendJson(response, { message: 'The signature is not valid' }, 403);
        } else if (member && kind === 'records') {
          // Decoding cannot throw here, because memberOf has already decoded the same id.
          await answerRecords(request, response, member, decodeURIComponent(classId), address);
        } else if (
          member &&
          request.method === 'POST' &&
          looksOn(world, decodeURIComponent(classId), member)
        ) {
          sendJson(response, { message: 'Viewers put nothing on the board' }, 403);
        } else if (member && request.method === 'POST' && !mayAdd(member.userId, kind)) {
          sendJson(
            response,
            { message: 'Students who may draw add a picture now and then, and no documents' },
            403,
          );
        } else {
          // Unsigned requests for a named picture end here too, with an undefined user id.
          await files.answer(request, response, address, { kind, name, userId: member?.userId });
        }
        return true;
      },
    ],
    testHooks: { board: (method, body, address) => testHook.answer(method, body, address) },
  };
};
