/*
 * Measures the whiteboard in four situations: a stroke on its way to another member, joining a
 * full class, drawing there beside moving pictures, and large pictures arriving. Classes 1 to 4 of
 * one room keep the situations apart, so that no elements of one weigh on another. In the pages,
 * listeners and timers write pairs of numbers into a global list, which the test fetches
 * afterwards and evaluates here.
 */
import type { Page } from 'playwright-core';
import { median, type Bench, type BenchRow } from '../support/bench';
import type { BoardMember } from '../support/board-member';
import { drag, openBoardRoom, type BoardRoom } from '../support/board-room';
import { largePicture } from '../support/large-picture';

declare const member: BoardMember;
/**
 * The pairs mean something else in each measurement: a position and a time, a kind and a time, or
 * a start and a length. Each measurement therefore sets up an empty list before it notes anything.
 */
declare const notes: [number, number][];

const ELEMENTS = 2000;
const PICTURES = 6;
const POINTS_PER_LINE = 60;
const LINE_Y = 200;
const BUSY_CLASS = '2';
const PICTURES_MS = 20_000;

/** Lines of many points all over the sheet. */
const busyBoard = Array.from({ length: ELEMENTS }, (_, index) => {
  // The remainders scatter the lines without chance, so each run draws the same board. Index 12
  // gives x = 9732 % 9000 = 732 and y = 400 + 6924 = 7324.
  const [x, y] = [(index * 811) % 9000, 400 + ((index * 577) % 8800)];
  const curve = Array.from({ length: POINTS_PER_LINE }, (_point, at) => [
    15,
    Math.round(30 * Math.cos(at / 4 + index)),
  ]);
  const colour = `hsl(${(index * 37) % 360} 70% 45%)`;
  const line = {
    action: 2,
    el: `a.${index + 1}`,
    x,
    y,
    p: [x, y, ...curve.flat()],
    w: 40,
    c: colour,
    end: 1,
  };
  // Sequence number, clock and element number all run from 1 together, so no two lines share one.
  return { seq: ['a', index + 1], value: { boardId: '#DEFAULT', clock: index + 1, actions: [line] } };
});

/** From the pointer's move at one member to the ink on the other's canvas, along a horizontal line. */
async function measureStroke(room: BoardRoom): Promise<BenchRow[]> {
  const writer = await room.enter('1', 'lt_0_1');
  const reader = await room.enter('1', 'lu_0_2');
  await writer.evaluate(() => {
    Object.assign(window, { notes: [] });
    // An event's time counts from the start of its own page. Adding the origin makes it comparable
    // with times noted in the reader's page.
    const note = ({ clientX, timeStamp }: PointerEvent) =>
      notes.push([clientX, performance.timeOrigin + timeStamp]);
    // Capturing notes the move before the handlers of the board see it, and even if one of them
    // stops the event.
    addEventListener('pointermove', note, { capture: true });
  });
  await reader.evaluate((y) => {
    Object.assign(window, { notes: [] });
    const layers = [...document.querySelector('[data-board]')!.shadowRoot!.querySelectorAll('canvas')];
    const look = () => {
      // Finds the rightmost inked column of the row in each layer. Every fourth byte is the
      // opacity of a pixel, and the shift turns its index into a column: 163 >> 2 = 40. An empty
      // row stays at -1, left of any pen position.
      const ends = layers.map((canvas) => {
        const { data } = canvas.getContext('2d')!.getImageData(0, y, canvas.width, 1);
        return data.findLastIndex((value, index) => index % 4 === 3 && value > 0) >> 2;
      });
      // The columns are later compared with the pen's clientX, so the canvas must begin at the
      // left edge of the page and have one pixel for each CSS pixel.
      notes.push([Math.max(...ends), performance.timeOrigin + performance.now()]);
      requestAnimationFrame(look);
    };
    look();
  }, LINE_Y);
  const line: [number, number][] = [
    [40, LINE_Y],
    [840, LINE_Y],
  ];
  await drag(writer, line, 200);
  // The last ink needs time to arrive; a move without matching ink would make the evaluation below
  // throw.
  await reader.waitForTimeout(500);

  const moves = await writer.evaluate(() => notes);
  const ink = await reader.evaluate(() => notes);
  // For each move away from the ends of the line, takes the first frame whose ink reaches it, with
  // one pixel of tolerance. A pen at 300 at time 1000 and ink up to 299 at time 1018 give 18 ms.
  const times = moves
    .filter(([x]) => x > 60 && x < 820)
    .map(([x, at]) => ink.find(([end]) => end >= x - 1)![1] - at)
    .sort((one, other) => one - other);
  // Both figures rely on the sorting: of 190 times, the one at index 180 is the 95 per cent mark.
  return [
    { what: 'from the pen to the other canvas', figure: median(times), unit: 'ms', aim: 'under 50 ms' },
    { what: 'the same, 95 of 100 are faster', figure: times[Math.floor(times.length * 0.95)]!, unit: 'ms' },
  ];
}

/** Moving pictures beside the board, as of the members on the podium. */
async function showPictures(page: Page, count: number): Promise<void> {
  await page.evaluate(async (wanted) => {
    for (let number = 0; number < wanted; number++) {
      const canvas = Object.assign(document.createElement('canvas'), { width: 480, height: 270 });
      const context = canvas.getContext('2d')!;
      // The colour must keep changing, because a captured canvas gives new frames only when it is
      // painted. Each picture starts 60 degrees further round the colour circle.
      setInterval(() => {
        context.fillStyle = `hsl(${(performance.now() / 10 + number * 60) % 360} 60% 50%)`;
        context.fillRect(0, 0, canvas.width, canvas.height);
      }, 1000 / 15);
      // Muted videos may play without a click by the user.
      const video = Object.assign(document.createElement('video'), { muted: true, width: 180 });
      video.srcObject = canvas.captureStream(15);
      document.body.append(video);
      await video.play();
    }
  }, count);
}

/** Frames a second and the handlers' time while the pen draws. */
async function measureDrawing(page: Page): Promise<BenchRow[]> {
  await page.evaluate(() => {
    Object.assign(window, { notes: [] });
    let start = 0;
    // This listener runs on the event's way down and the next one on its way back up, so the span
    // between them covers the handlers of the board. A handler that stops the event would leave no
    // note.
    addEventListener('pointermove', () => (start = performance.now()), { capture: true });
    addEventListener('pointermove', () => notes.push([0, performance.now() - start]));
    const frame = (now: number) => {
      notes.push([1, now]);
      requestAnimationFrame(frame);
    };
    requestAnimationFrame(frame);
  });
  // The path stays between 300 and 900 across and 70 and 470 down, inside the window of 1200 ×
  // 600.
  const circles = Array.from({ length: 300 }, (_, index): [number, number] => [
    600 + 300 * Math.cos(index / 20),
    270 + 200 * Math.sin(index / 13),
  ]);
  await drag(page, circles, 1);
  const seen = await page.evaluate(() => notes);
  const frames = seen.filter(([kind]) => kind === 1).map(([, at]) => at);
  const handlers = seen.filter(([kind]) => kind === 0).map(([, time]) => time);
  // Frames are counted as gaps: 121 notes over 2 s are 120 gaps, or 60 fps.
  const seconds = (frames.at(-1)! - frames[0]!) / 1000;
  return [
    {
      what: `drawing on ${ELEMENTS} elements while ${PICTURES} pictures run`,
      figure: (frames.length - 1) / seconds,
      unit: 'fps',
      aim: '60',
    },
    { what: 'pointer handler there', figure: median(handlers), unit: 'ms', aim: 'under 4 ms' },
  ];
}

/** The longest time for which the page answers nothing while it shows pictures that a member has added. */
async function measurePictures(room: BoardRoom, classId: string, count: number): Promise<BenchRow> {
  const url = await room.upload(classId, 'lt_0_9', largePicture());
  const page = await room.enter(classId, 'lt_0_1', { width: 1200, height: 545 });
  await page.evaluate(() => {
    // The timer should fire about every 10 ms. While the page is blocked it can't, so a stop shows
    // as a long gap between two notes, and even an idle page reads about 10.
    let last = performance.now();
    Object.assign(window, { notes: [] });
    setInterval(() => {
      notes.push([last, performance.now() - last]);
      last = performance.now();
    }, 10);
  });
  // One uploaded file serves all, but the number after the question mark gives each picture an
  // address of its own, so they can't share one cached image.
  const pictures = Array.from({ length: count }, (_, index) => ({
    seq: ['p', index + 1],
    value: {
      operator: 'lt_0_9',
      boardId: '#DEFAULT',
      clock: index + 1,
      actions: [
        {
          action: 5,
          el: `p.${index + 1}`,
          at: { x: 100 + index * 20, y: 100 + index * 20 },
          size: { w: 3600, h: 6000 },
          url: `${url}?${index}`,
        },
      ],
    },
  }));
  // All records are added within a single task, the hardest case for the page.
  await page.evaluate((records) => records.forEach((record) => member.board.addSyncData(record)), pictures);
  await page.waitForTimeout(PICTURES_MS);
  const waits = await page.evaluate(() => notes.map(([, wait]) => wait));
  // Closed at once, so that these pictures don't burden the next measurement.
  await page.close();
  return {
    what: `longest stop with ${count} large pictures`,
    figure: Math.max(...waits),
    unit: 'ms',
    aim: 'under 200 ms',
  };
}

const bench: Bench = async () => {
  const room = await openBoardRoom();
  try {
    const stroke = await measureStroke(room);
    // The board is filled before the page enters, so that joining includes all 2000 elements. The
    // moving pictures start only after the joining time has been read.
    await room.write(BUSY_CLASS, 'lt_0_9', busyBoard);
    const page = await room.enter(BUSY_CLASS, 'lt_0_1', { width: 1200, height: 600 });
    const joining = await page.evaluate(() => member.joining);
    await showPictures(page, PICTURES);
    return [
      ...stroke,
      {
        what: `joining a class with ${ELEMENTS} elements`,
        figure: joining,
        unit: 'ms',
        aim: 'under 1000 ms',
      },
      ...(await measureDrawing(page)),
      await measurePictures(room, '3', 50),
      await measurePictures(room, '4', 150),
    ];
  } finally {
    await room.close();
  }
};
export default bench;
