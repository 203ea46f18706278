/*
 * Drives the whiteboard in real browser pages and checks that its members end up with the same
 * board. Pages enter a numbered class of one shared room, draw with mouse and keyboard or call
 * `board` directly, and are then asked for their state, their events or a saved picture. Functions
 * given to `evaluate` run inside the page, the rest runs in Node, so values pass between them only
 * as arguments and results. Records travel between pages in their own time, which is why most
 * results are polled. Routes and hooks bring about slow, lost and refused requests.
 */
import { readFile } from 'node:fs/promises';
import type { Page, Route } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { BoardMember } from '../../tests/support/board-member';
import { drag, openBoardRoom, type BoardRoom } from '../../tests/support/board-room';
import { largePicture } from '../../tests/support/large-picture';
import { samplePath } from '../local-cloud/samples';

/**
 * These exist in the page, not in Node: the declarations serve the type check of functions that
 * `evaluate` carries over, and using one outside such a function would throw. `painted` is there
 * only after `paintedPictures` has run.
 */
declare const member: BoardMember;
declare const board: BoardMember['board'];
declare const painted: [kind: string, width: number][];

/** A large picture takes seconds on a busy machine. */
const PATIENCE = { timeout: 40_000 };

/**
 * One room serves the whole run. Tests keep apart by the number of the class they enter, so a new
 * test needs a number of its own or it would find the drawings of another.
 */
let room: BoardRoom;
beforeAll(async () => (room = await openBoardRoom()));
afterAll(() => room.close());

const stateOf = (page: Page) => page.evaluate(() => board.getState() as any);
/** Events since the last look; pictures load when they like. */
const namesOf = async (page: Page) =>
  (await page.evaluate(() => member.events.splice(0)))
    .map(([name]) => name.replace('TEB_', ''))
    .filter((name) => !name.endsWith('STATUS_CHANGED'));
/** Equal pictures give equal texts; the whole picture would drown a failure's message. */
const pictureOf = (page: Page) =>
  page.evaluate(async () => {
    // The digest is taken of the encoded file, so a single differing pixel gives another text of
    // 32 numbers.
    const bytes = await (await fetch(await member.snapshot())).arrayBuffer();
    return [...new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))].join();
  });

/**
 * The states are compared again and again, since records may still be on their way, and both pages
 * are asked anew at each try. The pictures are compared once, after that: they can only be equal
 * when the states are. The first page is the measure for the others.
 */
async function expectEqualBoards(...pages: Page[]): Promise<void> {
  const [first, ...others] = pages as [Page, ...Page[]];
  for (const other of others) {
    const compare = async () => expect(await stateOf(other)).toEqual(await stateOf(first));
    await vi.waitFor(compare);
    expect(await pictureOf(other)).toBe(await pictureOf(first));
  }
}

test('two people who draw at once, and one who comes late, see the same board', async () => {
  const teacher = await room.enter('901', 'lt_0_1');
  const student = await room.enter('901', 'lu_0_2');
  await student.evaluate(() => board.setBrushColor('#0000ff'));
  // Both strokes are drawn at the same time, so their records mix, and the pages have to settle on
  // one order of the elements.
  await Promise.all([
    drag(teacher, [
      [100, 100],
      [500, 300],
      [700, 100],
    ]),
    drag(student, [
      [100, 300],
      [400, 100],
      [700, 300],
    ]),
  ]);
  await teacher.evaluate(() => board.setToolType(6));
  await drag(teacher, [
    [200, 50],
    [300, 200],
  ]);
  await teacher.evaluate(() => board.setToolType(11));
  await teacher.mouse.click(500, 50);
  await teacher.keyboard.type('写到边上要自动换行的一段很长的文字，写到边上要自动换行的一段很长的文字');
  await teacher.keyboard.press('Escape');
  await drag(student, [
    [50, 50],
    [60, 350],
  ]);
  // Takes back the student's own last stroke; what the teacher has drawn in the meantime must
  // stay.
  await student.evaluate(() => board.undo());

  await expectEqualBoards(teacher, student, await room.enter('901', 'lu_0_3', { isOnline: false }));
  const { elements } = (await stateOf(teacher)).boards[0];
  // Two strokes from the start, the drag with tool 6 and the text make four; the student's second
  // stroke is undone.
  expect(elements).toHaveLength(4);
  // 2 * 320 * 1.3 - 1 is 831: the text must be at least two rows high, which shows that it was
  // wrapped.
  expect(elements[3].box.h).toBeGreaterThan(2 * 320 * 1.3 - 1);
  // The board is 10,000 units wide whatever its size in pixels, so the text may not reach beyond
  // its right edge.
  expect(elements[3].box.x + elements[3].box.w).toBeLessThanOrEqual(10_000);
});

test('a cleared or wiped element comes back by undo, also for one who came in between', async () => {
  const teacher = await room.enter('902', 'lt_0_1');
  const student = await room.enter('902', 'lu_0_2');
  // Limits the student to elements of his own, which decides below what his eraser may take.
  await student.evaluate(() => board.setAccessibleUsers(['lu_0_2']));
  await drag(teacher, [
    [100, 100],
    [300, 300],
  ]);
  await drag(student, [
    [300, 100],
    [100, 300],
  ]);
  const count = async (page: Page) => (await stateOf(page)).boards[0].elements.length;
  await expect.poll(() => count(student)).toBe(2);

  // The student's eraser takes only its own line, however quick the hand.
  await student.evaluate(() => (board.setToolType(2), board.setBrushThin(150)));
  // The two lines cross at (200, 200) and the eraser passes there in a single step, so it meets
  // both. Only the student's line may go, which leaves one element for the teacher.
  await drag(
    student,
    [
      [150, 200],
      [250, 210],
    ],
    1,
  );
  await expect.poll(() => count(teacher)).toBe(1);
  await teacher.evaluate(() => board.clear());
  await expect.poll(() => count(student)).toBe(0);
  // This member enters when nothing is left to see. The later undo can only work for him if the
  // history still gives him what the removed elements were.
  const late = await room.enter('902', 'lu_0_3');
  expect(await count(late)).toBe(0);

  // On a slow connection the history gets the undo later than the room.
  await teacher.route('**/records', async (route) => {
    // Holds back the teacher's requests for a second, while the room itself is not slowed.
    await new Promise((done) => setTimeout(done, 1000));
    await route.continue();
  });
  // `clear` took the teacher's line and the eraser took the student's, so each undo brings back
  // one element and the count goes from 0 to 2.
  await teacher.evaluate(() => board.undo());
  await student.evaluate(() => board.undo());
  await expect.poll(() => count(late)).toBe(2);
  await expectEqualBoards(teacher, student, late);
});

test('what is selected moves and grows, and a zoom drag does not flood the room', async () => {
  const page = await room.enter('903', 'lt_0_1');
  await page.evaluate(() => board.setToolType(6));
  await drag(page, [
    [100, 100],
    [200, 200],
  ]);
  // The frame drawn with tool 10 encloses the shape and selects it. The next drag starts inside
  // the shape and moves it 100 pixels to the right.
  await page.evaluate(() => board.setToolType(10));
  await drag(page, [
    [50, 50],
    [250, 250],
  ]);
  await drag(page, [
    [150, 150],
    [250, 150],
  ]);
  // The handle stands a little outside the corner.
  await drag(page, [
    [306, 206],
    [406, 306],
  ]);
  // In pixels the shape starts as 100 to 200 both ways. The move makes x 200 to 300, and pulling
  // the corner by 100 makes it 200 wide and 200 high. The factor 0.088 comes from 880 pixels for
  // 10,000 units.
  const { box } = (await stateOf(page)).boards[0].elements[0];
  const pixels = [box.x * 0.088, box.y * 0.04, box.w * 0.088, box.h * 0.04].map(Math.round);
  expect(pixels).toEqual([200, 100, 200, 200]);

  await page.evaluate(() => (board.setBoardScale(200), board.setBoardScale(200), board.setToolType(12)));
  const before = await page.evaluate(() => member.records.length);
  await drag(
    page,
    [
      [400, 200],
      [300, 150],
    ],
    40,
  );
  // Starts one record early, so that the record of the new scale is among them and the list is not
  // empty even if the drag sent nothing.
  const records = await page.evaluate((start) => member.records.slice(start - 1), before);
  expect(records.filter((record) => record.includes('"scale":200'))).toHaveLength(records.length);
  // The drag has 40 steps; fewer than 25 records show that several steps share one.
  expect(records.length).toBeLessThan(25);
});

test('files and pages: events come after the call and in order, a new board inside it', async () => {
  const page = await room.enter('904', 'lt_0_1');
  // Empties the list of what entering has caused, so that the next look holds only the events of
  // `addBoard`.
  await namesOf(page);
  expect(await page.evaluate(() => board.addBoard())).toMatch(/^[0-9a-f]{8}#DEFAULT$/);
  expect(await namesOf(page)).toEqual(['ADDBOARD', 'GOTOBOARD']);

  const file = { title: 'a.pptx', url: 'http://127.0.0.1:1/h5/index.html', pages: 3, resolution: '' };
  const fid = await page.evaluate((added) => board.addTranscodeFile(added), file);
  expect(await namesOf(page)).toEqual(['ADDTRANSCODEFILE', 'GOTOBOARD', 'SWITCHFILE', 'GOTOSTEP']);
  // The list is emptied and counted within one function in the page. A length of 0 shows that no
  // listener runs before the calls have returned; callers can rely on that order.
  const inside = await page.evaluate(() => {
    member.events.length = 0;
    board.nextBoard();
    board.nextStep();
    return member.events.length;
  });
  expect(inside).toBe(0);
  expect(await namesOf(page)).toEqual(['GOTOBOARD', 'GOTOSTEP', 'GOTOSTEP']);
  expect(await page.evaluate((id) => board.getFileInfo(id), fid)).toMatchObject({
    currentPageIndex: 1,
    pageCount: 3,
    slideStepData: [1, 1, 1],
  });
  // The same address is the same file: the call returns the known id and warns, but still goes to
  // the file as a first call does.
  const again = await page.evaluate((added) => board.addTranscodeFile(added), file);
  expect(again).toBe(fid);
  expect(await namesOf(page)).toEqual(['WARNING', 'GOTOBOARD', 'SWITCHFILE', 'GOTOSTEP']);

  // Read in the same function as the deletion: the state changes at once, even though events come
  // later. The default file remains and becomes the current one.
  const left = await page.evaluate((id) => {
    board.deleteFile(id);
    return [board.getCurrentFile(), board.getFileInfoList().length];
  }, fid);
  expect(left).toEqual(['#DEFAULT', 1]);
});

test('a student draws for the class but adds and turns no pages there', async () => {
  const student = await room.enter('912', 'lu_0_2', { isOnline: false });
  const late = await room.enter('912', 'lu_0_3', { isOnline: false });
  // The student's own board changes, but these two calls must not reach the others.
  await student.evaluate(() => (board.addBoard(), board.gotoBoard('#DEFAULT')));
  await drag(student, [
    [100, 100],
    [300, 300],
  ]);
  // `refresh` makes the late member read the history again at each try.
  const elements = async () => {
    await late.evaluate(() => board.refresh());
    return (await stateOf(late)).boards.map((one: { elements: unknown[] }) => one.elements.length);
  };
  // One board with one element. The element proves that the student's records do arrive, so the
  // absence of the added board is not mere delay.
  await expect.poll(elements).toEqual([1]);
});

test('a member turns pages alone until the others turn one', async () => {
  const teacher = await room.enter('905', 'lt_0_1');
  const student = await room.enter('905', 'lu_0_2');
  const boards = await teacher.evaluate(() => [board.addBoard(), board.addBoard()]);
  const shown = () => student.evaluate(() => board.getCurrentBoard());
  await expect.poll(shown).toBe(boards[1]);
  // While the synchronisation is off, the student goes back a page without telling the others.
  // Switching it on again must not send that turn afterwards.
  await student.evaluate(() => {
    board.setDataSyncEnable(false);
    board.prevBoard();
    board.setDataSyncEnable(true);
  });
  // Drawing sends records that belong to the teacher's page. They must not pull the student there;
  // only a turned page does, as the end of the test shows.
  await drag(teacher, [
    [100, 100],
    [200, 200],
  ]);
  expect(await shown()).toBe(boards[0]);
  expect(await teacher.evaluate(() => board.getCurrentBoard())).toBe(boards[1]);
  await teacher.evaluate(() => board.gotoBoard('#DEFAULT'));
  await expect.poll(shown).toBe('#DEFAULT');
});

test('a converted document shows its pages; one that fails is reported four times at most', async () => {
  const page = await room.enter('906', 'lt_0_1');
  // Arguments of `evaluate` are serialised, so the file travels as base64 text and becomes bytes
  // again in the page.
  const bytes = (await readFile(samplePath('slides.pptx'))).toString('base64');
  const result = await page.evaluate(async (text) => {
    const data = Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));
    // The listener is set before `transcodeFile` is called, so that no progress is missed; an
    // error ends the wait at once instead of by timeout.
    const finished = new Promise<any>((done, fail) =>
      board.on('TEB_TRANSCODEPROGRESS', (state) => {
        if (state.status === 'FINISHED') done(state);
        else if (state.status === 'ERROR') fail(new Error(state.message));
      }),
    );
    board.transcodeFile(new File([data], '课件.pptx'), { userData: 7 });
    return finished;
  }, bytes);
  expect(result).toMatchObject({ userData: 7, pages: 5, progress: 100, title: '课件.pptx' });

  // Taken before the document is added, as the measure for whether its page really appears in the
  // picture.
  const blank = await pictureOf(page);
  const { resultUrl: url, title, pages, resolution } = result;
  // The next page is loaded ahead; when that fails, it loads on its turn.
  await page.route('**/picture/2.jpg', (route) => route.abort(), { times: 1 });
  await page.evaluate((file) => board.addTranscodeFile(file), { url, title, pages, resolution });
  const statuses = () =>
    page.evaluate(() =>
      member.events.flatMap(([name, status]) => (name === 'TEB_H5PPT_STATUS_CHANGED' ? [status] : [])),
    );
  await expect.poll(statuses).toEqual([1, 2]);
  expect(await pictureOf(page)).not.toBe(blank);
  const stepCounts = () => page.evaluate(() => board.getFileInfo(board.getCurrentFile())!.slideStepData);
  // The steps of the pages arrive after the file has been added, hence the poll. The fourth of the
  // five pages has 4 steps.
  await expect.poll(stepCounts).toEqual([1, 1, 1, 4, 1]);
  await page.evaluate(() => board.nextBoard());
  // The second page reports the same pair as the first, although its early loading was aborted:
  // that loss must not show as a failure.
  await expect.poll(statuses).toEqual([1, 2, 1, 2]);

  await room.platform.hook('board', { do: 'fail', url: url.replace('h5/index.html', 'picture/5.jpg') });
  // One that is still being drawn has not failed.
  const awaited = { status: 202, headers: { 'access-control-allow-origin': '*' } };
  await page.route('**/picture/4.jpg', (route) => route.fulfill(awaited), { times: 3 });
  // Board ids of a file count pages from 1, as the picture names do: `4#` shows `4.jpg`.
  // `currentPageIndex` counts from 0.
  await page.evaluate(() => board.gotoBoard(`4#${board.getCurrentFile()}`));
  await expect.poll(statuses).toEqual([1, 2, 1, 2, 1, 2]);

  await page.evaluate(
    (fid) => {
      // The listener refreshes the board whenever the failed page reports 5, and each refresh may
      // load it again. Without a limit in the board the two would keep each other going for ever.
      member.events.length = 0;
      board.on('TEB_H5PPT_STATUS_CHANGED', (status) => status === 5 && board.refresh());
      board.gotoBoard(`5#${fid}`);
    },
    await page.evaluate(() => board.getCurrentFile()),
  );
  await expect.poll(statuses).toEqual([1, 5, 1, 5, 1, 5, 1, 5]);
  // Four rounds of two statuses make 8. The pause gives a fifth round time to appear, which the
  // poll alone would not notice.
  await page.waitForTimeout(300);
  expect(await statuses()).toHaveLength(8);
});

test('back from the next page, slides stand at their last step, for everybody and for those who come late', async () => {
  const teacher = await room.enter('919', 'lt_0_1');
  const student = await room.enter('919', 'lu_0_2');
  const cors = { 'access-control-allow-origin': '*' };
  // Playwright asks the route that was added last first. The 503 below therefore answers the first
  // request and then expires; this one answers those that follow.
  await teacher.route('**/h5/steps.json', (route) => route.fulfill({ json: [3, 1], headers: cors }));
  // The server has no time at first.
  await teacher.route('**/h5/steps.json', (route) => route.fulfill({ status: 503, headers: cors }), {
    times: 1,
  });
  const info = (page: Page) => page.evaluate(() => board.getFileInfo(board.getCurrentFile())!);
  const shown = async (page: Page) => {
    const { currentPageIndex, currentPageStep } = await info(page);
    return [currentPageIndex, currentPageStep];
  };
  const url = `${room.platform.cloud.origin}/local/pages/none/h5/index.html`;
  await teacher.evaluate((file) => board.addTranscodeFile(file), {
    title: 'a.pptx',
    resolution: '',
    url,
    pages: 2,
  });
  // The first page has 3 steps and the second has 1. The test has to wait for this, because the
  // way back depends on the number of steps.
  await expect.poll(async () => (await info(teacher)).slideStepData).toEqual([3, 1]);
  await teacher.evaluate(() => board.nextBoard());
  await expect.poll(() => shown(student)).toEqual([1, 0]);
  await teacher.evaluate(() => board.prevBoard());
  // Steps count from 0, so the last of 3 is step 2. The first visit to the next page stood at step
  // 0.
  await expect.poll(() => shown(student)).toEqual([0, 2]);
  expect(await shown(await room.enter('919', 'lu_0_3', { isOnline: false }))).toEqual([0, 2]);
});

/** What the board's video does, after this page's user has done something with it. */
const video = (page: Page, act: 'play' | 'pause' | 'jump' | 'none' = 'none') =>
  page.evaluate((wish) => {
    // The element is used directly, as its own controls would use it, not through calls of the
    // board. Without a video the time is -1, which tells a missing one from one that stands at its
    // start.
    const element = board.players.querySelector('video');
    if (wish === 'play') void element?.play();
    if (wish === 'pause') element?.pause();
    if (wish === 'jump') element!.currentTime = 8;
    return { isPlaying: element?.paused === false, time: element?.currentTime ?? -1 };
  }, act);

test('a video plays for everybody as its owner plays it', async () => {
  const teacher = await room.enter('907', 'lt_0_1');
  const student = await room.enter('907', 'lu_0_2');
  // The address is given as https while the cloud's own origin starts with http; the video has to
  // load all the same.
  const address = `${room.platform.cloud.origin}/local/sample/lesson.mp4`.replace('http:', 'https:');
  await teacher.evaluate((url) => board.addVideoFile(url), address);
  await expect.poll(async () => (await video(student)).time).toBe(0);
  await video(teacher, 'play');
  await expect.poll(async () => (await video(student)).isPlaying).toBe(true);
  await video(teacher, 'jump');
  // The jump goes to 8 seconds; 7.9 leaves room for rounding when the position is passed on.
  await expect.poll(async () => (await video(student)).time).toBeGreaterThan(7.9);
  // This member comes after the jump, so he has to learn the position from what is kept and not
  // from the event itself.
  const late = await room.enter('907', 'lu_0_3', { isOnline: false });
  await expect.poll(async () => (await video(late)).time).toBeGreaterThan(7.9);

  await teacher.evaluate(() => board.switchFile('#DEFAULT'));
  // Leaving the file takes the video element away from the student as well, hence the time of -1.
  await expect.poll(() => video(student)).toEqual({ isPlaying: false, time: -1 });
});

test('a video that the browser pauses in a hidden page goes on for the others; what its user pauses stops for all', async () => {
  const teacher = await room.enter('920', 'lt_0_1');
  const student = await room.enter('920', 'lu_0_2');
  const hide = (isHidden: boolean) =>
    teacher.evaluate((value) => {
      // `configurable` allows the second call to define the property anew. The event has to be
      // sent by hand, since the page is not really hidden.
      Object.defineProperty(document, 'hidden', { value, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, isHidden);
  const address = `${room.platform.cloud.origin}/local/sample/lesson.mp4`;
  await teacher.evaluate((url) => board.addVideoFile(url), address);
  await expect.poll(async () => (await video(student)).time).toBe(0);
  await video(teacher, 'play');
  await expect.poll(async () => (await video(student)).isPlaying).toBe(true);

  await hide(true);
  // In a hidden page this pause stands for the browser's own. The returned time is where the
  // teacher's video stopped; the student's must run more than 2 seconds past it.
  const { time } = await video(teacher, 'pause');
  await expect.poll(async () => (await video(student)).time).toBeGreaterThan(time + 2);
  await hide(false);
  // Shown again, the teacher's video has to catch up with the others and not go on from where it
  // was paused.
  await expect.poll(async () => (await video(teacher)).time).toBeGreaterThan(time + 2);
  expect((await video(teacher)).isPlaying).toBe(true);

  // The same pause in a visible page is the user's wish and stops the student's video too.
  await video(teacher, 'pause');
  await expect.poll(async () => (await video(student)).isPlaying).toBe(false);

  const sound = () =>
    student.evaluate(() => {
      // `ended` is asked first, because a sound that has run out counts as paused as well.
      const { paused, ended } = board.players.querySelector('audio') ?? { paused: true, ended: false };
      return ended ? 'over' : paused ? 'paused' : 'playing';
    });
  const music = await teacher.evaluate((url) => board.addAudioElement(url), address);
  await teacher.evaluate((id) => board.playAudio(id), music);
  await expect.poll(sound).toBe('playing');
  await hide(true);
  // This pause is an order to the board, so it holds although the page is hidden.
  await teacher.evaluate((id) => board.pauseAudio(id), music);
  await expect.poll(sound).not.toBe('playing');
  // "over" would also satisfy the poll above; the sound must have been stopped, not have run to
  // its end.
  expect(await sound()).toBe('paused');
});

test('music tells each step of its way, with a wait before it sounds', async () => {
  const page = await room.enter('911', 'lt_0_1');
  const statuses = () =>
    page.evaluate(() =>
      member.events
        .flatMap(([name, state]) => (name === 'TEB_AUDIO_STATUS_CHANGED' ? [(state as any).status] : []))
        .filter((status) => status !== 5),
    );
  const address = `${room.platform.cloud.origin}/local/sample/lesson.mp4`;
  const id = await page.evaluate((url) => board.addAudioElement(url), address);
  await expect.poll(statuses).toEqual([2, 3]);
  await page.evaluate((music) => board.playAudio(music), id);
  // Only the first five are compared, because more statuses may follow while the music plays.
  await expect.poll(async () => (await statuses()).slice(0, 5)).toEqual([2, 3, 4, 9, 10]);
});

test('a broken connection ends no board, only a refusal does; both sides get what they missed', async () => {
  const teacher = await room.enter('909', 'lt_0_1', { isOnline: false });
  const student = await room.enter('909', 'lu_0_9', { isOnline: false });
  await student.context().setOffline(true);
  // Each title has 3,500 characters, so the 25 files make the student miss some 87,000 characters
  // and not just one small record.
  const file = { title: 'long '.repeat(700), resolution: '', pages: 1 };
  await teacher.evaluate((added) => {
    // The addresses differ because a repeated one would be taken for the same file.
    for (let index = 0; index < 25; index += 1) board.addTranscodeFile({ ...added, url: `${index}` }, false);
  }, file);
  // Drawn without a connection: the stroke has to wait in the student's page until it can be sent.
  await drag(student, [
    [100, 100],
    [200, 200],
  ]);
  await namesOf(student);
  // A refresh without a network still ends with its usual two events and no error.
  await student.evaluate(() => board.refresh());
  await expect.poll(() => student.evaluate(() => member.events.length)).toBe(2);
  expect(await namesOf(student)).toEqual(['REFRESH', 'HISTROYDATA_SYNCCOMPLETED']);
  await student.context().setOffline(false);
  // 25 added files and the default one make 26. The comparison that follows also needs the
  // student's stroke to have reached the teacher.
  await expect.poll(() => student.evaluate(() => board.getFileInfoList().length)).toBe(26);
  await expectEqualBoards(teacher, student);

  // A status that alone would read as a passing fault.
  await room.platform.hook('board', { do: 'error', userId: 'lu_0_9', code: 503 });
  const errors = () =>
    student.evaluate(() => member.events.flatMap(([name, code]) => (name === 'TEB_ERROR' ? [code] : [])));
  await expect.poll(errors).toEqual([503]);
});

test('a full board comes over a slow line, and what the network has swallowed is sent again', async () => {
  const student = await room.enter('913', 'lu_0_2', { isOnline: false });
  const line = await student.context().newCDPSession(student);
  // The speeds are bytes per second; -1 sets no limit.
  const speed = { offline: false, latency: 0, downloadThroughput: 200_000, uploadThroughput: -1 };
  await line.send('Network.emulateNetworkConditions', speed);
  // 240 titles of 5,000 characters are 1.2 million in all, which takes about 6 seconds at 200,000
  // bytes per second. The board must not give up on the history during that time.
  const file = { action: 201, kind: 'document', title: 'long '.repeat(1000), pages: 1 };
  const records = Array.from({ length: 240 }, (_, index) => ({
    seq: ['teacher', index + 1],
    value: { boardId: '#DEFAULT', actions: [{ ...file, fid: `f${index}`, url: `${index}` }] },
  }));
  await room.write('913', 'lt_0_1', records);

  const teacher = await room.enter('913', 'lt_0_1', { isOnline: false });
  const writes = { left: 1 };
  // The first request is neither answered nor aborted, so it hangs without an error. The board has
  // to notice the silence itself and send the stroke again.
  await teacher.route('**/records', (route) => (writes.left-- > 0 ? undefined : route.continue()));
  await drag(teacher, [
    [100, 100],
    [200, 200],
  ]);
  const received = async () => {
    const { files, boards } = await stateOf(student);
    return [files.length, boards[0].elements.length];
  };
  // 240 written files and the default one make 241; the single element is the teacher's stroke
  // from the second try.
  await expect.poll(received, { timeout: 40_000 }).toEqual([241, 1]);
});

test('the drawing is there again after a loss of the canvases, and sharp on a screen of another scale', async () => {
  const page = await room.enter('914', 'lt_0_1');
  await drag(page, [
    [100, 100],
    [300, 300],
  ]);
  const look = () =>
    page.evaluate(async () => {
      // Waits for the next frame, so that painting that is due has been done before the pixels are
      // read.
      await new Promise(requestAnimationFrame);
      const canvas = document.querySelector('[data-board]')!.shadowRoot!.querySelector('canvas')!;
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
      // An untouched canvas holds nothing but zeros, so one value above 0 proves that something is
      // painted.
      return { width: canvas.width, painted: data.some((value) => value > 0) };
    });
  await expect.poll(look).toEqual({ width: 880, painted: true });
  // What the browser does when its graphics process has ended.
  await page.evaluate(() => {
    const canvas = document.querySelector('[data-board]')!.shadowRoot!.querySelector('canvas')!;
    canvas.getContext('2d')!.reset();
    canvas.dispatchEvent(new Event('contextrestored'));
  });
  await expect.poll(look).toEqual({ width: 880, painted: true });

  const screen = await page.context().newCDPSession(page);
  const metrics = { width: 1200, height: 700, deviceScaleFactor: 1.5, mobile: false };
  await screen.send('Emulation.setDeviceMetricsOverride', metrics);
  // 880 pixels at a scale of 1.5 make 1,320. The canvas must grow with the screen's scale, or its
  // lines would be stretched and blurred.
  await expect.poll(look).toEqual({ width: 1320, painted: true });
});

/** Upper left corner of the board as it is saved. */
const savedCorner = (page: Page) =>
  page.evaluate(async () => {
    // The context is one pixel in size, so drawing the picture at (0, 0) leaves just its corner,
    // returned as red, green, blue and opacity.
    const picture = await createImageBitmap(await (await fetch(await member.snapshot())).blob());
    const context = new OffscreenCanvas(1, 1).getContext('2d')!;
    context.drawImage(picture, 0, 0);
    return [...context.getImageData(0, 0, 1, 1).data].join();
  });

test('a saved picture has the colour on which the board is seen', async () => {
  const page = await room.enter('915', 'lt_0_1');
  await page.evaluate(() => {
    // With a transparent board the colour of the element behind it is what people see, so the
    // saved picture has to take that one and be opaque.
    board.setGlobalBackgroundColor('transparent');
    document.querySelector<HTMLElement>('[data-board]')!.style.backgroundColor = 'rgb(26, 30, 38)';
  });
  expect(await savedCorner(page)).toBe('26,30,38,255');
});

test('a picture that is added over another one leaves it in sight', async () => {
  const page = await room.enter('916', 'lt_0_1');
  const boxes = await page.evaluate(async () => {
    const picture = document.createElement('canvas').toDataURL();
    const boxesNow = () => (board.getState() as any).boards[0].elements.map((element: any) => element.box);
    // Adding a picture takes time. Each one is awaited before the next, because its place depends
    // on those that already stand there.
    for (const count of [1, 2, 3]) {
      board.addImageElement(picture);
      while (boxesNow().length < count) await new Promise((done) => setTimeout(done, 20));
    }
    return boxesNow();
  });
  // Three different left edges: no picture hides another, although all three are equal.
  expect(new Set(boxes.map(({ x }: { x: number }) => x)).size).toBe(3);
});

/** Kind and width of what is painted from now on. */
const paintedPictures = (page: Page) =>
  page.evaluate(() => {
    const painted: [kind: string, width: number][] = [];
    // The original is kept and called with the same values, so the page paints as before. Only
    // drawing after this call is noted, so it has to run before the picture of a test is added.
    const { drawImage } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.drawImage = function (this: unknown, ...values: unknown[]) {
      const picture = values[0] as ImageBitmap;
      painted.push([picture.constructor.name, picture.width]);
      return drawImage.apply(this as CanvasRenderingContext2D, values as Parameters<typeof drawImage>);
    } as typeof drawImage;
    Object.assign(window, { painted });
  });
/**
 * Undefined until something has been painted; callers poll and must allow for that.
 */
const lastPainted = (page: Page) => page.evaluate(() => painted.at(-1));

/**
 * The number goes into both the sequence and the element's id, so two records of one test need
 * different numbers. The picture takes half of the board's width, 5,000 of 10,000 units.
 */
const pictureRecord = (number: number, url: string) => ({
  seq: ['p', number],
  value: {
    operator: 'lu_0_2',
    boardId: '#DEFAULT',
    actions: [{ action: 5, el: `p.${number}`, at: { x: 0, y: 0 }, size: { w: 5000, h: 5000 }, url }],
  },
});

test('a large picture is painted from a copy as large as its place; huge and damaged ones are refused', async () => {
  const page = await room.enter('917', 'lt_0_1');
  await paintedPictures(page);
  const url = await room.upload('917', 'lt_0_1', largePicture());
  await page.evaluate((record) => board.addSyncData(record), pictureRecord(1, url));
  // As in a saved board, which is larger than this one.
  await expect.poll(() => lastPainted(page), PATIENCE).toEqual(['ImageBitmap', 960]);
  // At the normal scale the place is 440 pixels wide, less than the 960 it has in a saved board,
  // so that size counts. At 300 it is 880 * 3 / 2 = 1,320 pixels, and a larger copy is needed.
  await page.evaluate(() => board.setBoardScale(300));
  await expect.poll(() => lastPainted(page), PATIENCE).toEqual(['ImageBitmap', 1320]);

  const add = (picture: Buffer) =>
    page.evaluate(
      (bytes) =>
        board.addImageElement({ data: new File([new Uint8Array(bytes)], 'a.png', { type: 'image/png' }) }),
      [...picture],
    );
  const warnings = () =>
    page.evaluate(() => member.events.flatMap(([name, code]) => (name === 'TEB_WARNING' ? [code] : [])));
  // 108 million pixels: refused with a warning, where painting it could exhaust the memory.
  await add(largePicture(12_000, 9000));
  await expect.poll(warnings).toEqual([10]);
  // Its size can be read, its pixels can't.
  await add(largePicture(80, 60).fill(0, 41, 50));
  // The first 33 bytes of a PNG hold its signature and its size and are left whole, so this
  // picture passes the check of the size and fails only when it is decoded.
  await expect.poll(warnings, PATIENCE).toEqual([10, 0]);
});

test.each([1, 2])(
  'a student’s photo without its last bytes is shown after %i lost requests',
  async (times) => {
    const page = await room.enter('921', 'lt_0_1');
    await paintedPictures(page);
    const photo = await page.evaluate(() => document.createElement('canvas').toDataURL('image/jpeg'));
    // A JPEG ends with a marker of two bytes. Without it the file is incomplete, though the data
    // of its pixels is there, and a strict reader would refuse it.
    const url = await room.upload(
      '921',
      'lt_0_1',
      Buffer.from(photo.split(',')[1]!, 'base64').subarray(0, -2),
    );
    // The first one or two requests fail as on a bad network; then the route expires and the
    // server answers.
    await page.route(url, (route) => route.abort(), { times });
    await page.evaluate((record) => board.addSyncData(record), pictureRecord(1, url));
    await expect.poll(async () => (await lastPainted(page))?.[0], PATIENCE).toBe('ImageBitmap');
  },
);

/**
 * Without this header a page cannot read an answer from another origin, and a status such as 404
 * would look like a lost connection.
 */
const CORS = { 'access-control-allow-origin': '*' };

test('a picture that does not exist is asked for once, one that may come later again', async () => {
  const page = await room.enter('922', 'lt_0_1');
  await paintedPictures(page);
  const asked: string[] = [];
  await page.route('http://files/**', (route) => {
    const name = new URL(route.request().url()).pathname.slice(1, -4);
    // From the second request on a name gets a real picture, except 404, so a repeated request
    // pays off where it makes sense.
    const isThere = asked.includes(name) && Number(name) !== 404;
    asked.push(name);
    if (isThere) return route.fulfill({ body: largePicture(80, 60), headers: CORS });
    // `text` is not a number and gets status 200 with a body that is no picture.
    return route.fulfill({ status: Number(name) || 200, body: 'none', headers: CORS });
  });
  const names = ['404', 'text', '429', '503', '202'];
  // `addSyncData` is passed without its board and gets the index and the list as well, so it has
  // to work unbound and ignore further arguments.
  await page.evaluate(
    (records) => records.forEach(board.addSyncData),
    names.map((name, index) => pictureRecord(index + 1, `http://files/${name}.png`)),
  );
  // Five first requests and three repeated ones: neither the missing picture nor the text is asked
  // for again.
  await expect.poll(() => asked.length, PATIENCE).toBe(names.length + 3);
  await expect.poll(() => page.evaluate(() => painted.length)).toBeGreaterThan(2);
  // Assumes that the first five requests come before any repetition. Sorted, since the order of
  // the repetitions does not matter.
  expect(asked.slice(names.length).sort()).toEqual(['202', '429', '503']);
});

/**
 * Lime fills the whole drawing and the text stands in its lower half, so the upper left corner
 * shows whether the diagram was painted.
 */
const DIAGRAM = `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="200"><rect width="400" height="200" fill="lime"/>
<foreignObject y="100" width="400" height="100"><p xmlns="http://www.w3.org/1999/xhtml">Text</p></foreignObject></svg>`;

test('a saved board has its diagrams, also after a turned page; one that cannot be read is left out', async () => {
  const page = await room.enter('923', 'lt_0_1');
  const answer = { body: DIAGRAM, contentType: 'image/svg+xml', headers: CORS };
  const record = (number: number, name: string) => {
    const { seq, value } = pictureRecord(number, `http://files/${name}.svg`);
    return { seq, value: { ...value, operator: 'lt_0_2' } };
  };
  const add = (sent: object) => page.evaluate((value) => board.addSyncData(value), sent);
  // Pages may show pictures of more servers than they may read from.
  await page.route('http://files/shown.svg', (route) =>
    route.request().resourceType() === 'fetch' ? route.abort() : route.fulfill(answer),
  );
  await add(record(1, 'shown'));
  // The page can show this diagram but not read it, and a canvas that had painted it could not be
  // saved. The corner is therefore white and the rest of the board is still saved.
  expect(await savedCorner(page)).toBe('255,255,255,255');

  const slow: Route[] = [];
  await page.route('http://files/slow.svg', (route) => void slow.push(route));
  await add(record(2, 'slow'));
  // Not awaited yet: saving has begun and waits for the slow diagram while the page is turned and
  // drawn on.
  const saved = savedCorner(page);
  await page.evaluate(() => board.addBoard());
  await drag(page, [
    [100, 100],
    [200, 200],
  ]);
  await slow[0]!.fulfill(answer);
  // Lime proves that the saved board is the one that was open at the call; the new board has no
  // diagram.
  expect(await saved).toBe('0,255,0,255');
  // Saving has waited for the request that was already on its way and has not made a second one.
  expect(slow).toHaveLength(1);
});

test('a class that ends while its board is saved asks for no more pictures', async () => {
  const page = await room.enter('925', 'lt_0_1');
  const asked: Route[] = [];
  await page.route('http://files/slow.png', (route) => void asked.push(route));
  await page.evaluate((record) => board.addSyncData(record), pictureRecord(1, 'http://files/slow.png'));
  await expect.poll(() => asked.length).toBe(1);
  // Both calls happen in one function, so the board is destroyed while saving still waits for the
  // picture.
  await page.evaluate(() => {
    board.snapshot();
    board.destroy();
  });
  // A request that must not come gives nothing to poll for, so the test waits for a fixed time and
  // counts again.
  await page.waitForTimeout(500);
  expect(asked).toHaveLength(1);
});

test('a board that the browser cannot paint is told', async () => {
  const page = await room.enter('924', 'lt_0_1');
  const image = await page.evaluate(() => {
    // From here on no canvas of the page can be turned into a picture. `snapshot` still has to
    // settle, or a caller who awaits it would hang.
    HTMLCanvasElement.prototype.toDataURL = () => {
      throw new Error('Out of memory');
    };
    return member.snapshot();
  });
  expect(image).toBe('');
});

// Each case has its name, what is done to the page before the picture comes, and the picture's
// address. In both the image element is painted directly and no smaller copy is made.
test.each([
  [
    'a drawing',
    () => {},
    'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>',
  ],
  [
    'any picture of a page without a worker',
    () => {
      // Answers each message with the error event that a worker sends when it cannot run. It is a
      // plain function because `this` has to be the worker.
      Worker.prototype.postMessage = function () {
        this.dispatchEvent(new ErrorEvent('error'));
      };
    },
    'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==',
  ],
])('%s is painted itself', async (_what, prepare, url) => {
  const page = await room.enter('918', 'lt_0_1');
  await paintedPictures(page);
  await page.evaluate(prepare);
  const record = pictureRecord(1, url);
  await page.evaluate((sent) => board.addSyncData(sent), {
    ...record,
    value: { ...record.value, operator: 'lt_0_2' },
  });
  await expect.poll(async () => (await lastPainted(page))?.[0]).toBe('HTMLImageElement');
});

test('a simple client without a clock draws for those who are there and for those who come late', async () => {
  const teacher = await room.enter('910', 'lt_0_1');
  // The records hold a sender and a running number but no time. `action` is spread last, so it may
  // replace the default colour or element.
  const recordOf = (number: number, action: object) => ({
    seq: ['simple', number],
    value: {
      operator: 'lt_0_2',
      boardId: '#DEFAULT',
      actions: [{ el: `simple.${number}`, c: 'red', ...action }],
    },
  });
  const at = { x: 100, y: 100 };
  const records = [
    recordOf(1, { action: 2, ...at, p: [100, 100, 50, 50], w: 50, end: 1 }),
    recordOf(2, { action: 4, at, text: 'Hello', size: 320 }),
    recordOf(3, { action: 4, at, text: 'Cleared', size: 320 }),
    recordOf(4, { action: 9, els: ['simple.3'] }),
  ];
  // The same records take two ways: into the history for those who come later, and straight to the
  // teacher's board as if the room had sent them. Both have to give the same board.
  await room.write('910', 'lt_0_2', records);
  await teacher.evaluate((sent) => sent.forEach(board.addSyncData), records);
  // Three elements are drawn and the fourth record removes `simple.3`, which leaves the stroke and
  // "Hello".
  expect((await stateOf(teacher)).boards[0].elements).toHaveLength(2);
  await expectEqualBoards(teacher, await room.enter('910', 'lu_0_3', { isOnline: false }));
});

test('the last strokes before a window closes reach those who come later, and no stranger', async () => {
  const teacher = await room.enter('908', 'lt_0_1', { isOnline: false });
  await drag(teacher, [
    [100, 100],
    [200, 200],
  ]);
  // With this option the page runs its closing handlers, which are the last chance to send the
  // stroke. Playwright does not wait until the page has closed.
  await teacher.close({ runBeforeUnload: true });
  const student = await room.enter('908', 'lu_0_2', { isOnline: false });
  // `finished` shows that the end of the stroke arrived too, not only its beginning. The element
  // may still be missing at the first look.
  await expect.poll(async () => (await stateOf(student)).boards[0].elements[0]?.finished).toBe(true);

  const address = `${room.platform.cloud.origin}/local/board/908/records`;
  const headers = { 'x-board-user': 'lt_0_1', 'x-board-signature': '9999999999.00' };
  // A signature that does not fit the user is refused for reading as well as for writing.
  expect((await fetch(address, { headers })).status).toBe(403);
  expect((await fetch(address, { method: 'POST', headers, body: '{"records":[]}' })).status).toBe(403);
});
