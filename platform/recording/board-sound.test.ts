/*
 * Plays a tone on the board of one page and measures in a second page of the same browser context
 * what arrives there. The first page lends its players, the second borrows their tracks and feeds
 * them to an analyser. The level has to rise, fall during a pause and rise again.
 */
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { BoardMember } from '../../tests/support/board-member';
import { openBoardRoom, type BoardRoom } from '../../tests/support/board-room';
import { bundleForPage } from '../../tests/support/pages';
import { toneUrl } from '../../tests/support/tone';
import type * as Sound from './board-sound';

/**
 * These two exist only inside the pages, so they can be used only in callbacks given to
 * `evaluate`.
 */
declare const sound: typeof Sound;
declare const board: BoardMember['board'];

let room: BoardRoom;
let script: string;
// The bundle makes the module's exports available to a page as the global `sound`; both pages load
// the same script.
beforeAll(async () => {
  script = await bundleForPage(fileURLToPath(new URL('board-sound.ts', import.meta.url)), 'sound');
  room = await openBoardRoom();
}, 60_000);
afterAll(() => room.close());

test('the recording hears what plays on the board, also when it began before, and its pauses', async () => {
  const classWindow = await room.enter('901', 'lt_0_1', { isOnline: false });
  await classWindow.addScriptTag({ content: script });
  // The tone starts before the second page is opened, which covers the case of music that began
  // earlier. Its address is passed as an argument because the callback runs in the page and cannot
  // see the test's variables.
  const music = await classWindow.evaluate((tone) => {
    const id = board.addAudioElement(tone);
    sound.lendBoardSound(board.players);
    board.playAudio(id);
    return id;
  }, toneUrl(60));

  const recorder = await classWindow.context().newPage();
  await recorder.goto(classWindow.url());
  await recorder.addScriptTag({ content: script });
  await recorder.evaluate(() => {
    const context = new AudioContext();
    const analyser = context.createAnalyser();
    const heard = new Map<string, MediaStreamAudioSourceNode>();
    // Tracks are kept by player id until the second callback reports their end, so the size of
    // `heard` is the number of players still lent.
    const stop = sound.borrowBoardSound(
      (id, track) => {
        const source = context.createMediaStreamSource(new MediaStream([track]));
        source.connect(analyser);
        heard.set(id, source);
      },
      (id) => heard.delete(id),
    );
    // The peak of the latest samples: near 0 in silence, clearly higher with the tone.
    const level = () => {
      const values = new Float32Array(analyser.fftSize);
      analyser.getFloatTimeDomainData(values);
      return Math.max(...values);
    };
    // Later `evaluate` calls cannot reach local constants of this one, so they are put on
    // `window`.
    Object.assign(window, { level, heard, stop });
  });
  const level = () => recorder.evaluate(() => (window as unknown as { level(): number }).level());
  const players = () => recorder.evaluate(() => (window as unknown as { heard: Map<string, 0> }).heard.size);

  // Sound reaches the other page with a delay, so each level is polled until it passes its limit.
  await vi.waitFor(async () => expect(await level()).toBeGreaterThan(0.2), { timeout: 20_000 });
  await classWindow.evaluate((id) => board.pauseAudio(id), music);
  await vi.waitFor(async () => expect(await level()).toBeLessThan(0.01), { timeout: 20_000 });
  await classWindow.evaluate((id) => board.playAudio(id), music);
  await vi.waitFor(async () => expect(await level()).toBeGreaterThan(0.2), { timeout: 20_000 });
  // Pausing and resuming must leave a single entry, neither dropping the player nor adding it
  // under a new id.
  expect(await players()).toBe(1);
}, 90_000);
