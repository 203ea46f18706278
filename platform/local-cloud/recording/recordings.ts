import { existsSync } from 'node:fs';
import { mkdir, open, readdir, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { RECORDER_HEADERS, RECORDING_PATH } from '../../recording/wire';
import { BIG_CLASS_APP_ID } from '../app-ids';
import type { CloudServices, RawHandler } from '../contract';
import { sendJson } from '../http/answer';
import { readBody } from '../http/body';
import { mediaType, sendFile } from '../http/file';
import { SECOND } from '../world/clock';
import type { Lesson } from '../world/model';
import { recorderId } from '../world/open-room';
import { newToken } from '../world/world';
import { channelId } from './ids';
import { joinTapes } from './join-tapes';

/** Pieces that are still on their way belong to the replay too. */
const QUIET = 8 * SECOND;
const LARGEST_PIECE = 64 * 1024 * 1024;
const REPLAY = /^[\w-]+\.webm$/;

/** Keeps what is recorded of the big classes, and makes each one's replay when it is over. */
export function createRecordings({ world, signatures, dataFolder, origin, log }: CloudServices) {
  const folder = join(dataFolder, 'recordings');
  const planned = new Map<string, () => void>();

  /** A lesson that is held once more has tapes of its own. */
  const tapesFolder = ({ class_id, actual_start_at }: Lesson) =>
    join(folder, `tapes-${class_id}-${actual_start_at}`);
  const isOpen = ({ state, play_url, is_close_loop }: Lesson) =>
    state === 1 || (state === 2 && !play_url && !is_close_loop);

  async function makeReplay(lesson: Lesson): Promise<void> {
    const tapes = tapesFolder(lesson);
    const names = existsSync(tapes) ? await readdir(tapes) : [];
    const inOrder = names.sort((one, other) => Number(one) - Number(other)).map((name) => join(tapes, name));
    const replay = `${newToken()}.webm`;
    if (await joinTapes(inOrder, join(folder, replay))) {
      lesson.play_url = origin() + RECORDING_PATH + replay;
      await rm(tapes, { recursive: true });
    } else {
      lesson.is_close_loop = 1;
    }
    await world.changed();
  }

  /** The class is over; its replay is made once nothing more comes of it. */
  function finish(lesson: Lesson): void {
    if (!isOpen(lesson)) return;
    planned.get(lesson.id)?.();
    const make = () =>
      void makeReplay(lesson).catch((error) =>
        log('error', `Replay of ${lesson.id}: ${error?.stack ?? error}`),
      );
    planned.set(lesson.id, world.later(QUIET, make));
  }

  /** The lesson that is recorded on this channel, when it is its recorder who asks. */
  function recordedLesson({ headers }: IncomingMessage, channel: string): Lesson | undefined {
    const userId = String(headers[RECORDER_HEADERS.userId] ?? '');
    const signature = String(headers[RECORDER_HEADERS.signature] ?? '');
    if (!signatures.verify(BIG_CLASS_APP_ID, userId, signature)) return undefined;
    const lesson = Object.values(world.data.lessons).find((known) => channelId(known) === channel);
    return lesson && recorderId(lesson) === userId ? lesson : undefined;
  }

  /** Gives the tape's new size; undefined when what comes before the piece is missing. */
  async function store(lesson: Lesson, tape: string, at: number, piece: Buffer): Promise<number | undefined> {
    const tapes = tapesFolder(lesson);
    await mkdir(tapes, { recursive: true });
    const file = await open(join(tapes, tape), at === 0 ? 'w' : 'r+').catch(() => undefined);
    if (!file) return undefined;
    try {
      if ((await file.stat()).size < at) return undefined;
      // A piece whose answer got lost comes again, perhaps with more.
      await file.write(piece, 0, piece.length, at);
      return at + piece.length;
    } finally {
      await file.close();
    }
  }

  const answer: RawHandler = async (request, response, address) => {
    if (!address.pathname.startsWith(RECORDING_PATH)) return false;
    const [channel = '', tape = ''] = address.pathname.slice(RECORDING_PATH.length).split('/');
    if (request.method !== 'PUT') {
      const path = join(folder, channel);
      if (tape || !REPLAY.test(channel) || !existsSync(path)) return false;
      await sendFile(request, response, path, mediaType(channel));
      return true;
    }
    const piece = await readBody(request, LARGEST_PIECE);
    const lesson = recordedLesson(request, channel);
    const at = Number(address.searchParams.get('at') ?? NaN);
    if (!lesson) {
      sendJson(response, { message: 'Only the recorder of the class may store its recording' }, 403);
    } else if (!/^\d{1,15}$/.test(tape) || !Number.isSafeInteger(at) || at < 0) {
      sendJson(response, { message: 'A piece needs its tape and its place on it' }, 400);
    } else {
      const size = isOpen(lesson) ? await store(lesson, tape, at, piece) : undefined;
      if (size === undefined) sendJson(response, { message: 'This tape cannot go on' }, 409);
      else sendJson(response, { size });
      if (lesson.state === 2) finish(lesson);
    }
    return true;
  };

  // This server may have ended before the replays of its last classes were made.
  for (const lesson of Object.values(world.data.lessons)) {
    if (lesson.state === 2 && lesson.begun_by) finish(lesson);
  }

  return { answer, finish };
}

export type Recordings = ReturnType<typeof createRecordings>;
