/*
 * Runs the upload and replay of class recordings against a started test platform. Each test gets
 * its own platform and temporary folder, and the teacher enters the class first. Clips are made
 * with `WebmWriter` and sent in pieces with the recorder's signature; once the class has ended,
 * the test clock is moved on so that the planned replay gets made. Where its content matters, the
 * replay is parsed with `readWebm`, so the checks are about times and key frames, not bytes.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RECORDER_HEADERS, RECORDING_PATH } from '../../recording/wire';
import { startTestPlatform, type TestPlatform, type TestUser } from '../test-platform';
import { readWebm, type Block } from './webm-reader';
import { WebmWriter } from './webm-writer';

const LESSON = { lesson_id: '1002' };

let platform: TestPlatform;
let teacher: TestUser;
let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'clips-'));
  platform = await startTestPlatform();
  teacher = await platform.login('13800000001');
  // Whoever teaches has entered.
  await teacher.get('base/qv.big_class.initialize', LESSON);
});
afterEach(async () => {
  await platform.close();
  await rm(folder, { recursive: true });
});

/**
 * The seek head at the front of a clip holds the same four bytes, so a search for the cues must
 * take the last match.
 */
const CUES = Buffer.from('1c53bb6b', 'hex');
/** Number 1, a video, in the codec "9". */
const TRACKS = [0xae, 0x89, 0xd7, 0x81, 1, 0x83, 0x81, 1, 0x86, 0x81, 0x39];
const OTHER_CODEC = TRACKS.with(-1, 0x38);

/** A clip with one picture at each time. */
const makeClip = (...times: number[]) => makeClipOf(TRACKS, ...times);

/**
 * The writer copies `data` into the file as it is, so the codec that a reader finds comes from
 * `tracks`, not from the empty one in `list`. Only a picture at time 0 is a key frame.
 */
async function makeClipOf(tracks: number[], ...times: number[]): Promise<Buffer> {
  const path = join(folder, 'clip');
  const data = Buffer.from(tracks);
  const list = [{ kind: 'video', number: 1, codec: '' } as const];
  const writer = await WebmWriter.create(path, { list, data });
  for (const time of times)
    await writer.write({ kind: 'video', time, isKey: time === 0, data: Buffer.from([time % 256]) });
  await writer.close();
  return readFile(path);
}

/**
 * `more` is spread last, so a test can replace the signature or the user id of an otherwise valid
 * request.
 */
async function recorder(user = teacher) {
  const { user_id, user_sign, channel_id } = await user.get('base/qv.big_class.local_user_sign', LESSON);
  const headers = { [RECORDER_HEADERS.userId]: user_id, [RECORDER_HEADERS.signature]: user_sign };
  return async (clip: number, at: number, body: Buffer, more = {}) => {
    const address = `${platform.cloud.origin}${RECORDING_PATH}${channel_id}/${clip}?at=${at}`;
    const request = { method: 'PUT', headers: { ...headers, ...more }, body: new Uint8Array(body) };
    return (await fetch(address, request)).status;
  };
}

const lessons = () => Object.values(platform.cloud.services.world.data.lessons);
const endClass = () => teacher.get('manage/qv.big_class.lesson.state', { ...LESSON, lesson_state: 2 });

async function blocksOf(address: string): Promise<Block[]> {
  const path = join(folder, 'replay');
  await writeFile(path, new Uint8Array(await (await fetch(address)).arrayBuffer()));
  const blocks: Block[] = [];
  for await (const part of readWebm(path)) if (Array.isArray(part)) blocks.push(...part);
  return blocks;
}

test('clips become one replay in their order, whatever happened on the way', async () => {
  const send = await recorder();
  const first = await makeClip(0, 100, 12_000);
  const second = await makeClip(0, 50);
  expect(await send(2, 0, second)).toBe(200);
  expect(await send(1, 0, first.subarray(0, 60))).toBe(200);
  // The answer got lost: the same again, with more.
  expect(await send(1, 0, first.subarray(0, 90))).toBe(200);
  expect(await send(1, 200, first.subarray(200))).toBe(409);
  expect(await send(1, 90, first.subarray(90))).toBe(200);
  // The recorder has crashed in the middle of a picture.
  const torn = await makeClip(0, 70);
  // The cut takes the last data byte of the picture at 70, so the reader finds its block
  // incomplete and the picture at 0 is all that this clip gives.
  expect(await send(3, 0, torn.subarray(0, torn.lastIndexOf(CUES) - 1))).toBe(200);
  // A player would stop there.
  expect(await send(4, 0, await makeClipOf(OTHER_CODEC, 0, 30))).toBe(200);
  await endClass();
  // Stopped before the replay was made, it is made by the next run, which keeps the lesson beside the demo's.
  await platform.restart();
  // Nine seconds are more than the eight without uploads after which the replay is made. The
  // making itself is not awaited, hence the polling below.
  await platform.hook('clock', { seconds: 9 });
  const replay = await vi.waitFor(() => {
    const found = lessons().find(({ play_url }) => play_url.includes(RECORDING_PATH));
    return found!.play_url;
  });
  // The next clip starts 40 ms after the last picture: 12,000 + 40 = 12,040, its second picture
  // comes at 12,040 + 50 = 12,090, and the torn clip's at 12,090 + 40 = 12,130. Clip 4 with its
  // other codec is left out.
  expect((await blocksOf(replay)).map(({ time, isKey }) => [time, isKey])).toEqual([
    [0, true],
    [100, false],
    [12_000, false],
    [12_040, true],
    [12_090, false],
    [12_130, true],
  ]);
});

test('only the recorder stores anything, and a class that nobody recorded has no replay', async () => {
  const send = await recorder();
  expect(await send(1, 0, Buffer.alloc(9), { [RECORDER_HEADERS.signature]: 'x' })).toBe(403);
  expect(await send(1, 0, Buffer.alloc(9), { [RECORDER_HEADERS.userId]: 'lt_1002_t1' })).toBe(403);
  const student = await platform.login('13800000011');
  expect(await student.ask('base/qv.big_class.local_user_sign', LESSON)).not.toMatchObject({ code: 0 });
  await endClass();
  await platform.hook('clock', { seconds: 9 });
  const lesson = platform.cloud.services.world.data.lessons[LESSON.lesson_id]!;
  await vi.waitFor(() => expect(lesson).toMatchObject({ play_url: '', is_close_loop: 1 }));
  // A correct signature no longer helps: with `is_close_loop` set the lesson takes no more pieces.
  expect(await send(1, 0, Buffer.alloc(9))).toBe(409);
});

test('a recorder that was offline when the class ended still delivers the rest', async () => {
  const send = await recorder();
  const clip = await makeClip(0, 100);
  await send(1, 0, clip.subarray(0, 60));
  // After 60 silent seconds the replay is planned for 30 seconds after the end instead of 8. The
  // rest comes at 20, which shortens the wait to the 8 quiet seconds, still before the deadline at
  // 30.
  await platform.hook('clock', { seconds: 60 });
  await endClass();
  await platform.hook('clock', { seconds: 20 });
  expect(await send(1, 60, clip.subarray(60))).toBe(200);
  await platform.hook('clock', { seconds: 9 });
  const lesson = platform.cloud.services.world.data.lessons[LESSON.lesson_id]!;
  await vi.waitFor(() => expect(lesson.play_url).toContain(RECORDING_PATH));
  expect(await blocksOf(lesson.play_url)).toHaveLength(2);
});

test('a recorder that never stops does not delay the replay for ever', async () => {
  const send = await recorder();
  const clip = await makeClip(0, 100);
  await send(1, 0, clip);
  await endClass();
  const lesson = platform.cloud.services.world.data.lessons[LESSON.lesson_id]!;
  // Six rounds of 6 seconds: no pause reaches the 8 quiet seconds, but together they pass the
  // limit of 30, which later pieces don't move. Answers aren't checked, as a late piece may be
  // refused.
  for (let number = 2; number < 8; number += 1) {
    await platform.hook('clock', { seconds: 6 });
    await send(number, 0, clip);
  }
  await vi.waitFor(() => expect(lesson.play_url).toContain(RECORDING_PATH));
});

test('whoever is not the recorder is refused before anything of his is read', async () => {
  const address = `${platform.cloud.origin}${RECORDING_PATH}any/1?at=0`;
  const answer = new Promise<number | undefined>((resolve, reject) => {
    // `end()` is never called, so an answer can come only from a server that decides by the
    // headers.
    const piece = request(address, { method: 'PUT' }, ({ statusCode }) => {
      resolve(statusCode);
      piece.destroy();
    });
    piece.on('error', reject);
    // It never ends.
    piece.write('x');
  });
  expect(await answer).toBe(403);
});
