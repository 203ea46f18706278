/*
 * Records a lesson through the real client, crashes the recording page halfway and checks that the
 * replay still holds both halves. Colours serve as evidence: the class window is covered in red
 * and the shared screen is green, so one averaged pixel tells which of them a film shows.
 * `Classroom` gives the orders, `filmSoFar` joins the clips that have reached the server, and
 * `watch` plays a film in the student's page. Each phase waits until its colour has reached the
 * server before the next begins, otherwise the crash could come before anything red was saved.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { joinClips } from '../../platform/local-cloud/recording/join-clips';
import type { TestPlatform } from '../../platform/local-cloud/test-platform';
import { RECORDING_PATH } from '../../platform/recording/wire';
import { AvRoomPages } from '../support/av-room';
import type { AvMember } from '../support/av-member';
import { pageOf, startClient } from '../support/client';

declare const member: AvMember;

/** Runs from the platform's start on, with one teacher and one student. */
const LESSON = { id: '1002', app_id: 'demoshop' };
const ROOM = 902001;
/**
 * Recording, upload and joining take far longer than the one second that `vi.waitFor` allows by
 * default.
 */
const PATIENCE = { timeout: 60_000, interval: 100 };

/** Stands in for the class window, which sends the commands and gets the answers. */
class Classroom {
  /**
   * Private, so that a `Classroom` comes only from `open`, which has its listeners in place before
   * the first order can be answered.
   */
  private constructor(private readonly page: Page) {}

  static async open(page: Page): Promise<Classroom> {
    await page.evaluate(() => {
      const heard: string[] = [];
      // Kept on the window, because later `evaluate` calls cannot reach a local variable of this
      // one.
      Object.assign(window, { heard });
      for (const channel of ['canUseShareRecord', 'shareRecord'])
        window.shell.on(channel, (_event, { type }) => heard.push(`${channel}: ${type}`));
    });
    return new Classroom(page);
  }

  order(type: string): Promise<void> {
    return this.page.evaluate((type) => {
      // The id is read anew for each order, so an order after the crash goes to the window that
      // the store names then.
      const { shareRecordWindowId } = window.shell.sendSync('storeGet') as { shareRecordWindowId: number };
      window.shell.sendTo(shareRecordWindowId, 'shareRecord', { type, data: {} });
    }, type);
  }

  /** Waits for this answer; what came before it is forgotten. */
  answer(text: string): Promise<void> {
    return vi.waitFor(async () => {
      const heard = await this.page.evaluate(() => (window as unknown as { heard: string[] }).heard);
      expect(heard).toContain(text);
      // Emptied after a hit, so the second `startShareRecordSuccess` has to be a new answer and
      // not the one from before the crash.
      await this.page.evaluate(() => (window as unknown as { heard: string[] }).heard.splice(0));
    }, PATIENCE);
  }

  async show(colour: string): Promise<void> {
    await this.page.evaluate((colour) => {
      const cover = document.createElement('div');
      cover.style.cssText = `position: fixed; inset: 0; z-index: 9999; background: ${colour}`;
      document.body.append(cover);
    }, colour);
  }
}

/** Also of a page without a window, which no list of pages shows. */
async function crash(anyPage: Page, name: string): Promise<void> {
  // A session with the browser itself, not with a page, is what lists targets that have no window.
  const devTools = await anyPage.context().browser()!.newBrowserCDPSession();
  const { targetInfos } = await devTools.send('Target.getTargets');
  const { targetId } = targetInfos.find(({ url }) => url.endsWith(`/${name}.html`))!;
  const { sessionId } = await devTools.send('Target.attachToTarget', { targetId });
  // The inner message is sent as text with an id of its own. Its reply is not awaited, since a
  // crashed page need not give one.
  const message = JSON.stringify({ id: 1, method: 'Page.crash' });
  await devTools.send('Target.sendMessageToTarget', { sessionId, message });
}

/** Colours near the beginning and the end, and the loudest sound of a film. */
function watch(page: Page, address: string) {
  return page.evaluate(async (address) => {
    const video = document.createElement('video');
    // Has to be set before the address; without it, a film from another origin would taint the
    // canvas and `getImageData` would throw.
    video.crossOrigin = 'anonymous';
    video.src = address;
    await new Promise((loaded) => video.addEventListener('loadeddata', loaded));
    // Drawing the whole picture on a single pixel leaves one colour to judge.
    const context = new OffscreenCanvas(1, 1).getContext('2d')!;
    async function colourAt(time: number) {
      // The event comes later than the assignment, so a listener added afterwards still hears it.
      video.currentTime = time;
      await new Promise((sought) => video.addEventListener('seeked', sought, { once: true }));
      context.drawImage(video, 0, 0, 1, 1);
      const [red = 0, green = 0] = context.getImageData(0, 0, 1, 1).data;
      // Compression shifts colours, so rough limits are used: 250, 5 is red, 3, 125 is green, and
      // 20, 30 is still black.
      if (Math.max(red, green) < 50) return 'black';
      return red > green ? 'red' : 'green';
    }
    // The film is black until the first picture of the class window has come.
    let time = 0;
    // Goes on in quarter seconds and stops at the end of the film, so a film that is black
    // throughout ends the loop and reports black.
    while ((await colourAt(time)) === 'black' && time < video.duration) time += 0.25;
    const colours = [await colourAt(time), await colourAt(video.duration - 0.5)];
    // Sound is decoded from the complete file, apart from the video element. The peak is taken
    // over the first channel, with negative samples counted by their size.
    const file = await (await fetch(address)).arrayBuffer();
    const sound = (await new AudioContext().decodeAudioData(file)).getChannelData(0);
    const loudest = sound.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
    return { colours, loudest };
  }, address);
}

/** A film of what has reached the server until now; "" without anything. */
async function filmSoFar({ cloud }: TestPlatform): Promise<string> {
  const folder = join(cloud.services.dataFolder, 'recordings');
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  // Takes files within a `clips-` folder whose names end in a digit: `clips-a/01` passes, the bare
  // folder `clips-a` lacks the slash. The clips are joined in the order of their names as text.
  const clips = names.filter((name) => /^clips-.+\d$/.test(name) && name.includes('/')).sort();
  const paths = clips.map((name) => join(folder, name));
  return (await joinClips(paths, join(folder, 'until-now.webm')))
    ? // Under the same address the browser would play the film of the last look for half a minute.
      `${cloud.origin}${RECORDING_PATH}until-now.webm?at=${Date.now()}`
    : '';
}

test(
  'the class window and the shared screen are one replay, even when the recording page crashes',
  {
    timeout: 180_000,
  },
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'velmora-'));
    const rooms = await AvRoomPages.start();
    const { platform } = rooms;
    const { token, get } = await platform.login('13800000001');
    const settings = { sw: '1.10.15', token, role: 0, bigClass: JSON.stringify(LESSON) };
    // Written before the client starts, so that it begins with the token and the lesson instead of
    // the login page.
    writeFileSync(join(folder, 'settings.json'), JSON.stringify(settings));
    const client = startClient(folder, `--platform=${platform.cloud.origin}`, '--debug-port=0');
    try {
      const student = await rooms.enter(ROOM, 'lu_1002_s1');
      const home = await pageOf(client, 'entrance');
      await home.evaluate(() => window.shell.send('createBigClass', 'entrance'));
      const classroom = await Classroom.open(await pageOf(client, 'bigClass'));
      await classroom.show('red');
      const untilRecorded = (colour: string) =>
        vi.waitFor(async () => {
          const address = await filmSoFar(platform);
          // Without clips the address is empty, which is not a colour, so the wait goes on. The
          // second colour is the one near the end, thus the latest that was recorded.
          expect(address && (await watch(student, address)).colours[1]).toBe(colour);
        }, PATIENCE);
      const started = 'shareRecord: startShareRecordSuccess';
      await classroom.order('start');
      await classroom.answer(started);
      await untilRecorded('red');

      await crash(home, 'shareRecord');
      const teacher = await rooms.enter(ROOM, 'lt_1002_t1');
      // The test browser's screen is green.
      await teacher.evaluate(() => member.engine.startScreenCapture(null, 2));
      // Earlier answers were forgotten with the first start, so this one was sent after it.
      await classroom.answer('canUseShareRecord: canUseShareRecord');
      await classroom.order('start');
      await classroom.answer(started);
      await untilRecorded('green');
      await classroom.order('stop');

      await get('manage/qv.big_class.lesson.state', { lesson_id: LESSON.id, lesson_state: 2 });
      // A function, so that each attempt reads the lesson's present data.
      const lesson = () => platform.cloud.services.world.data.lessons[LESSON.id]!;
      await vi.waitFor(() => expect(lesson().play_url).not.toBe(''), PATIENCE);
      // Just after a jump a busy machine may still show the picture before.
      await vi.waitFor(async () => {
        const { colours, loudest } = await watch(student, lesson().play_url);
        // Red from before the crash and green from after it, in one film.
        expect(colours).toEqual(['red', 'green']);
        expect(loudest).toBeGreaterThan(0.01);
      }, PATIENCE);
    } finally {
      // The client ends before the platform it talks to, and the folder goes last.
      client.process.kill();
      await client.ended;
      await rooms.close();
      rmSync(folder, { recursive: true, force: true });
    }
  },
);
