/*
 * Times a large class from the user's side, with a teacher's and a student's client running at
 * once. Entry is timed first, on its own. Then one room without further pictures serves the
 * teacher's orders and the shared screen, and a second, fuller room serves typing, hovering and
 * opening a panel. Times from two pages are subtracted from one another, so they have to be wall
 * clock times and not times since a page was loaded. Known delays that the client adds on purpose
 * are taken off before a row is made.
 */
import { median, type Bench, type BenchRow } from '../support/bench';
import { openLargeClass, type LargeClass } from '../support/large-class';
import { CLASS_ROAD, timeBarePicture, timeEntries } from '../support/room-entry';
import { press, timeFrames, timePicture, timeShown } from '../support/page-times';

const ENTRIES = 3;
/** The entrance opens a room so long after the press. */
const ENTRANCE_MS = 1000;
const ROUNDS = 3;
/** By then every answer of the server and every notice has been worked off. */
const PAUSE_MS = 600;
/** A tile holds back every second press so long. */
const TILE_MS = 200;
/** A row of the members' list sends the last of several presses. */
const ROW_MS = 300;
/** Beside those of the teacher and the student. */
const FURTHER_PICTURES = 4;
const IDLE_FRAMES = 10;
const KEY_MS = 100;
const TEXT = 'The third step';
/** Of a tile; notices may lie over the rest. */
const FREE_CORNER = { x: 8, y: 90 };
const BRUSHES = '#right-bar-part-1 .tools';

/** What the teacher orders, and when the student sees its effect. */
async function measureOrders({
  classroom,
  teacher,
  student,
  studentTile,
  studentName,
}: LargeClass): Promise<BenchRow[]> {
  const rights: number[] = [];
  const departures: number[] = [];
  const invitations: number[] = [];
  const pressOnTile = async (label: string) => {
    // The hover comes before the search for the button, which is waited for because it need not be
    // there at once.
    await teacher.locator(studentTile).hover({ position: FREE_CORNER });
    const button = `${studentTile} button[aria-label="${label}"]`;
    await teacher.locator(button).waitFor();
    return press(teacher, button);
  };

  await teacher.getByRole('button', { name: '成员' }).click();
  const list = await classroom.page('teacher', 'bigClassMemberList');
  // The button in invite is looked up without a name, so this search has to narrow the list to the
  // one student. A locator that matches several buttons makes waitFor throw.
  await list.getByPlaceholder('输入学员昵称搜索').fill(studentName);
  const invite = async () => {
    const button = '.member-row button[aria-label="邀请上台"]';
    await list.locator(button).waitFor();
    return press(list, button);
  };

  // Both promises are already running when they are handed over: the student's page is being
  // watched while the teacher presses, and a quick effect is not missed. The pause comes after the
  // effect, so that nothing left over from one order falls into the next.
  async function time(order: Promise<number>, effect: Promise<number>): Promise<number> {
    const [pressed, seen] = await Promise.all([order, effect]);
    await teacher.waitForTimeout(PAUSE_MS);
    return seen - pressed;
  }
  for (let round = 0; round < ROUNDS; round++) {
    rights.push(await time(pressOnTile('授权画板'), timeShown(student, BRUSHES)));
    // This is the second press on the same tile, so its delay is taken off: 260 ms from press to
    // effect count as 60. The right has to be given first, or there would be nothing to see
    // vanish.
    const taken = await time(pressOnTile('取消画板授权'), timeShown(student, BRUSHES, false));
    rights.push(taken - TILE_MS);
  }
  for (let round = 0; round < ROUNDS; round++) {
    // Each round ends as it began, with the student on the podium. The list offers the invitation
    // only after the departure, and invite waits for that button.
    departures.push(await time(pressOnTile('下台'), timeShown(student, studentTile, false)));
    invitations.push((await time(invite(), timeShown(student, studentTile))) - ROW_MS);
  }
  const row = (what: string, times: number[]): BenchRow => ({
    what: `from the teacher's press to the student's picture: ${what}`,
    figure: median(times),
    unit: 'ms',
    aim: 'under 100 ms',
  });
  return [
    row('a right', rights),
    row('off the podium', departures),
    row(`onto it, beyond the list's ${ROW_MS} ms`, invitations),
  ];
}

/** How soon the full room answers mouse and keyboard. */
async function measureInput({ classroom, teacher }: LargeClass): Promise<BenchRow[]> {
  const chat = await classroom.page('teacher', 'bigClassInteraction');
  await teacher.getByRole('button', { name: '讨论' }).click();
  const field = chat.locator('[contenteditable]');
  await field.click();
  const typing = await timeFrames(chat, 'keydown', () => field.pressSequentially(TEXT, { delay: KEY_MS }));

  const places = await teacher.locator('.tile, .bar-button').evaluateAll((found) =>
    found.map((place) => {
      // The centre of each place, worked out once before the mouse moves: a tile at 100, 40 of 160
      // by 90 gives 180, 85.
      const { left, top, width, height } = place.getBoundingClientRect();
      return [left + width / 2, top + height / 2] as const;
    }),
  );
  const hovering = await timeFrames(teacher, 'pointerover', async () => {
    for (const [x, y] of places) {
      await teacher.mouse.move(x, y);
      await teacher.waitForTimeout(KEY_MS);
    }
  });
  const opening = await timeFrames(teacher, 'click', async () => {
    for (let round = 0; round < ROUNDS; round++) {
      await teacher.getByRole('button', { name: '课件' }).click();
      const panel = teacher.locator('.courseware-dialog');
      await panel.waitFor();
      await teacher.keyboard.press('Escape');
      // The panel has to be gone before the next round, so that each click opens it anew.
      await panel.waitFor({ state: 'hidden' });
    }
  });
  // An event of the page's own that is sent while nobody does anything. Its frames show what part
  // of the other figures is there without any work.
  const frames = await timeFrames(teacher, 'idle', async () => {
    for (let round = 0; round < IDLE_FRAMES; round++) {
      await teacher.evaluate(() => document.dispatchEvent(new Event('idle')));
      await teacher.waitForTimeout(KEY_MS);
    }
  });
  const row = (what: string, times: number[]): BenchRow => ({
    what: `${what} in the full room: next frame`,
    figure: median(times),
    unit: 'ms',
    aim: 'under 50 ms',
  });
  return [
    row('typing', typing),
    row('hovering', hovering),
    row('opening a panel', opening),
    { what: '  the same while nothing happens', figure: median(frames), unit: 'ms' },
  ];
}

/** How soon the others see a screen. */
async function measureShare({ classroom, teacher, student }: LargeClass): Promise<BenchRow[]> {
  await teacher.getByRole('button', { name: '屏幕共享' }).click();
  const choice = await classroom.page('teacher', 'bigClassScreenShareWindowSelect');
  const button = choice.getByRole('button', { name: '开始共享' });
  await button.waitFor();
  // It comes while the user is choosing; a share waits for it.
  const statusBar = await classroom.page('teacher', 'bigClassScreenShareStatusBar');
  // Being in the document is enough here; the element need not be visible.
  await statusBar.locator('#app > *').first().waitFor({ state: 'attached' });
  await teacher.waitForTimeout(PAUSE_MS);
  const [pressed, seen] = await Promise.all([
    button.evaluate((found: HTMLElement) => {
      found.click();
      // Taken in the page right after the click, so the way back to the test does not count.
      // Adding timeOrigin makes it comparable with a time from the student's page, which was
      // loaded at another moment.
      return performance.timeOrigin + performance.now();
    }),
    timePicture(student, '#screen-share-picture'),
  ]);
  return [
    {
      what: "a shared screen: from the choice to the student's first picture",
      figure: seen - pressed,
      unit: 'ms',
      aim: 'under 1000 ms',
    },
  ];
}

/** How soon a teacher can begin to work; the code of the room has been compiled at an earlier visit. */
async function measureEntry(): Promise<BenchRow[]> {
  // Four entries are made and the first is dropped, which leaves three for the median. With a
  // median of 2200 ms the row shows 1200, as the entrance's second is taken off.
  const [, ...entries] = await timeEntries(CLASS_ROAD, 1 + ENTRIES);
  return [
    {
      what: `from "enter the classroom" to board and own picture, beyond ${ENTRANCE_MS} ms of the entrance`,
      figure: median(entries) - ENTRANCE_MS,
      unit: 'ms',
      aim: 'under 1500 ms',
    },
    { what: '  a bare page with the own picture', figure: await timeBarePicture(), unit: 'ms' },
  ];
}

async function inClass(
  furtherPictures: number,
  measure: (room: LargeClass) => Promise<BenchRow[]>,
): Promise<BenchRow[]> {
  // Each call gets a room of its own, which is closed even when the measuring throws.
  const room = await openLargeClass(furtherPictures);
  try {
    return await measure(room);
  } finally {
    await room.close();
  }
}

/** Real clients on one machine. */
const bench: Bench = async () => {
  const entry = await measureEntry();
  // The share comes last in this room, because nothing ends it before the room closes.
  const orders = await inClass(0, async (room) => [
    ...(await measureOrders(room)),
    ...(await measureShare(room)),
  ]);
  return [...entry, ...orders, ...(await inClass(FURTHER_PICTURES, measureInput))];
};
export default bench;
