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
import { checkDiskRoom } from '../storage/disk-room';
import type { Lesson } from '../world/model';
import { recorderId } from '../world/open-room';
import { newToken } from '../world/world';
import { channelId } from './ids';
import { joinClips } from './join-clips';

/** The replay is made after this time without uploads. */
const QUIET = 8 * SECOND;
/** Limit for a recorder that goes on after the class is over. */
const LONGEST_WAIT = 30 * SECOND;
const LARGEST_PIECE = 64 * 1024 * 1024;
const REPLAY = /^[\w-]+\.webm$/;

/** Stores the clips of big classes and joins them into the replay when the class is over. */
export function createRecordings({ world, signatures, dataFolder, origin, log }: CloudServices) {
  const folder = join(dataFolder, 'recordings');
  const planned = new Map<string, { deadline: number; cancel(): void }>();
  /** Lessons whose replay is being written. */
  const writing = new Set<string>();
  /** When the last piece of a lesson arrived. */
  const heard = new Map<string, number>();

  /** Includes the start time, since demo lessons can be taught more than once. */
  const clipsFolder = ({ class_id, actual_start_at }: Lesson) =>
    join(folder, `clips-${class_id}-${actual_start_at}`);
  const isOpen = ({ state, play_url, is_close_loop }: Lesson) =>
    state === 1 || (state === 2 && !play_url && !is_close_loop);

  async function makeReplay(lesson: Lesson): Promise<void> {
    // Pieces that arrived while the replay was being made have scheduled another one.
    if (!isOpen(lesson)) return;
    const clips = clipsFolder(lesson);
    const names = existsSync(clips) ? await readdir(clips) : [];
    const inOrder = names.sort((one, other) => Number(one) - Number(other)).map((name) => join(clips, name));
    const replay = `${newToken()}.webm`;
    let isWhole = false;
    try {
      isWhole = await joinClips(inOrder, join(folder, replay));
    } finally {
      if (!isWhole) await rm(join(folder, replay), { force: true });
    }
    if (isWhole) lesson.play_url = origin() + RECORDING_PATH + replay;
    else lesson.is_close_loop = 1;
    await world.changed();
    await rm(clips, { recursive: true, force: true });
  }

  /** Schedules the replay of a finished class. */
  function finish(lesson: Lesson): void {
    if (!isOpen(lesson)) return;
    const now = world.now();
    const before = planned.get(lesson.id);
    before?.cancel();
    const deadline = before?.deadline ?? now + LONGEST_WAIT;
    // A recorder that fell silent before the end may be offline and still have the rest of the class.
    const isSilent = now - (heard.get(lesson.id) ?? now) > QUIET;
    const pause = isSilent ? LONGEST_WAIT : QUIET;
    const cancel = world.later(Math.min(pause, Math.max(0, deadline - now)), () => {
      planned.delete(lesson.id);
      heard.delete(lesson.id);
      writing.add(lesson.id);
      makeReplay(lesson)
        .catch((error) => log('error', `Replay of ${lesson.id}: ${error?.stack ?? error}`))
        .finally(() => writing.delete(lesson.id));
    });
    planned.set(lesson.id, { deadline, cancel });
  }

  /** The lesson of this channel, if the request is signed by its recorder. */
  function recordedLesson({ headers }: IncomingMessage, channel: string): Lesson | undefined {
    const userId = String(headers[RECORDER_HEADERS.userId] ?? '');
    const signature = String(headers[RECORDER_HEADERS.signature] ?? '');
    if (!signatures.verify(BIG_CLASS_APP_ID, userId, signature)) return undefined;
    const lesson = Object.values(world.data.lessons).find((known) => channelId(known) === channel);
    return lesson && recorderId(lesson) === userId ? lesson : undefined;
  }

  /** Returns the clip's new size; undefined when earlier bytes are missing. */
  async function store(lesson: Lesson, clip: string, at: number, piece: Buffer): Promise<number | undefined> {
    const clips = clipsFolder(lesson);
    await mkdir(clips, { recursive: true });
    const file = await open(join(clips, clip), at === 0 ? 'w' : 'r+').catch(() => undefined);
    if (!file) return undefined;
    try {
      if ((await file.stat()).size < at) return undefined;
      // Retried pieces overwrite the same bytes.
      await file.write(piece, 0, piece.length, at);
      return at + piece.length;
    } finally {
      await file.close();
    }
  }

  const answer: RawHandler = async (request, response, address) => {
    if (!address.pathname.startsWith(RECORDING_PATH)) return false;
    const [channel = '', clip = ''] = address.pathname.slice(RECORDING_PATH.length).split('/');
    if (request.method !== 'PUT') {
      const path = join(folder, channel);
      if (clip || !REPLAY.test(channel) || !existsSync(path)) return false;
      await sendFile(request, response, path, mediaType(channel));
      return true;
    }
    const lesson = recordedLesson(request, channel);
    const at = Number(address.searchParams.get('at') ?? NaN);
    if (!lesson) {
      // Nothing of it is kept: anybody can send this.
      request.resume();
      sendJson(response, { message: 'Only the recorder of the class may store its recording' }, 403);
    } else if (!/^\d{1,15}$/.test(clip) || !Number.isSafeInteger(at) || at < 0) {
      request.resume();
      sendJson(response, { message: 'A piece needs its clip and its place on it' }, 400);
    } else {
      await checkDiskRoom(dataFolder);
      const piece = await readBody(request, LARGEST_PIECE);
      const size = isOpen(lesson) ? await store(lesson, clip, at, piece) : undefined;
      if (size === undefined) sendJson(response, { message: 'This clip cannot go on' }, 409);
      else sendJson(response, { size });
      if (size !== undefined) heard.set(lesson.id, world.now());
      if (lesson.state === 2) finish(lesson);
    }
    return true;
  };

  world.onReset(() => planned.clear());
  // The server may have stopped before these replays were made.
  for (const lesson of Object.values(world.data.lessons)) {
    if (lesson.state === 2 && lesson.begun_by) finish(lesson);
  }

  const isMaking = ({ id }: Lesson) => planned.has(id) || writing.has(id);
  return { answer, finish, isMaking };
}

export type Recordings = ReturnType<typeof createRecordings>;
