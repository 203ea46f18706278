/*
 * Presses buttons of a single teacher's page while the server refuses, loses or delays requests,
 * and checks what viewers get against what the client believes. Each row of the table first brings
 * the live into a state without trouble, then sets a fault and presses on. The whole table runs
 * for every kind of live, and the tests of one kind share one live, which is brought back to the
 * camera before each of them.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { Fault } from '@foundation/testing/faulty-network';
import { Chance } from '@foundation/testing/seeded';
import type { TeacherPage } from './teacher-page';
import { LIVES, loadLivePages, WholeLive } from './whole-live';

/**
 * Longer than the longest fault here, which takes 10 seconds, so that there is time left to try
 * again.
 */
const SETTLED_MS = 30_000;
const WHITEBOARDS = 4;
const BOARD = 'whiteboard/update_using_whiteboard';
const DOCUMENT = 'coursewares/update';
const LAYOUT = 'v2/update_template';

const REFUSED: Fault = { kind: 'refusal' };
const LOST: Fault = { kind: 'lost request', ms: 0 };
const UNANSWERED: Fault = { kind: 'lost answer', ms: 10_000 };
const late = (ms: number): Fault => ({ kind: 'late answer', ms });

/** Of the first request to that path, or of all. */
type Trouble = [path: string, fault: Fault];

/**
 * An empty path matches every request and never wears off. Any other path troubles one request
 * only: with a refused layout the first update fails and the second gets through. The memory of
 * this lies in the returned function, so each test needs a new one.
 */
function faultsOf([wanted, fault]: Trouble): WholeLive['faultOf'] {
  let isOver = false;
  return (_name, path) => {
    if (isOver || !path.endsWith(wanted)) return undefined;
    isOver = wanted !== '';
    return fault;
  };
}

/**
 * Numbers count from one, as in the phrases of the table, while the calls take an index from zero:
 * "whiteboard 2" shows index 1.
 */
const PRESS: Record<string, (page: TeacherPage, number: number) => unknown> = {
  camera: (page) => page.tools()!.modes.choose('camera'),
  whiteboard({ services, tools }, number) {
    tools()!.modes.choose('board');
    return services.presentation.showWhiteboard(number - 1);
  },
  document({ tools }, number) {
    tools()!.modes.choose('course');
    return tools()!.showDocument(number - 1);
  },
  screen({ sharing, tools }) {
    tools()!.modes.choose('screen');
    sharing.list();
    return sharing.startScreenShare(sharing.sources.value[0]!.source);
  },
  deletion({ tools }, number) {
    // The number refers to the list as it is at this press, so a deletion carried out before moves
    // the later pages up by one.
    const { pages, remove } = tools()!.whiteboards;
    return remove(pages.value[number - 1]!);
  },
};

/**
 * The layout knows 0 for the camera, 1 for a page and 2 for a screen; "next" is that number as the
 * client would send it.
 */
const CAMERA = { seen: 'camera', presenters: 0, isSharing: false, next: 0 };
const SCREEN = { seen: 'screen', presenters: 0, isSharing: true, next: 2 };
const page = (seen: string) => ({ seen, presenters: 1, isSharing: false, next: 1 });

describe.each(Object.entries(LIVES))('%s', (_kind, liveId) => {
  let live: WholeLive;
  let host: TeacherPage;

  /** "whiteboard 2, 300 camera": each so many milliseconds after the one before. */
  async function press(presses: string): Promise<void> {
    // "whiteboard 2, 300 camera" gives two matches: whiteboard with number 2 and no pause, then
    // camera with a pause of 300 and no number. An empty phrase gives none, and nothing is
    // pressed.
    for (const [, pause, what, number] of presses.matchAll(/(\d+)? ?([a-z]+) ?(\d+)?/g)) {
      if (pause) await live.time.pass(Number(pause));
      // Not awaited, so that the next press can come while this one is still under way.
      void PRESS[what!]!(host, Number(number));
    }
  }

  /** What viewers get, how many present a page, and what the client's next layout would bring. */
  function shown() {
    const { template, slides, board } = live.record.studio;
    const document = slides.find(({ active_user_id }) => active_user_id);
    // A document with a presenter goes before the whiteboard. The page is only used if the layout
    // shows one.
    const shownPage = document ? `document ${document.active_page}` : `whiteboard ${board.active_page}`;
    // Documents and whiteboard are counted together: a switch that leaves the former presenter in
    // place gives 2.
    const presenters = [...slides.map(({ active_user_id }) => active_user_id), board.user_id];
    return {
      seen: ['camera', shownPage, 'screen'][Number(template.append_stream)],
      presenters: presenters.filter(Boolean).length,
      isSharing: host.services.quorvoTrtc.screen.current.state !== 'none',
      next: host.stores.bar.getUpdateTemplateParam.appendStream,
    };
  }

  beforeAll(async () => {
    live = await WholeLive.open(await loadLivePages(), liveId, new Chance(1));
    // Every question is answered at once, and by yes.
    Object.assign(live.mood, { isHit: () => true, between: (least: number) => least });
    const [teacher] = live.teachers;
    teacher!.enter();
    // Kept for all tests of this live, so the teacher must not enter anew in between.
    host = teacher!.page!;
    await live.time.pass(5000);
    await host.tools()!.openDocument();
    host.tools()!.live.press();
    await live.time.pass(SETTLED_MS);
  });
  afterAll(() => live.close());

  beforeEach(async () => {
    // The last test's fault has to go first, or it could hit the return to the camera.
    live.faultOf = () => undefined;
    host.tools()!.modes.choose('course');
    host.tools()!.modes.choose('camera');
    await live.time.pass(SETTLED_MS);
    const { board } = host.services;
    // Deletions use up whiteboards, and the phrases go up to number 4.
    while (board.shown.whiteboards.length < WHITEBOARDS) board.addPage();
    expect(shown()).toEqual(CAMERA);
  });

  // An empty first phrase starts from the camera. The last value shortens the first wait: four
  // presses 300 ms apart, with every answer 1.5 seconds late, have to be settled within 8 seconds.
  test.each<[before: string, trouble: Trouble, presses: string, expected: object, withinMs?: number]>([
    ['document 1, 9000 screen', ['', late(5)], 'document 2', page('document 2')],
    ['document 1', ['', late(5)], 'screen, 700 document 2', page('document 2')],
    // The capture begins 650 ms after the press.
    ['document 1', ['', late(5)], 'screen, 550 document 2', page('document 2')],
    ['whiteboard 2', ['', late(5)], 'screen, 550 camera', CAMERA],
    ['screen', [LAYOUT, late(1200)], 'whiteboard 2, 900 screen', SCREEN],
    ['', [BOARD, REFUSED], 'whiteboard 2', CAMERA],
    ['', [LAYOUT, REFUSED], 'whiteboard 2', CAMERA],
    ['', [LAYOUT, REFUSED], 'document 2', CAMERA],
    ['whiteboard 2', [DOCUMENT, REFUSED], 'document 2', page('whiteboard 2')],
    ['whiteboard 2', [LAYOUT, REFUSED], 'document 2', page('document 2')],
    ['whiteboard 2', [LAYOUT, REFUSED], 'screen', page('whiteboard 2')],
    ['whiteboard 2', [LAYOUT, REFUSED], 'camera', page('whiteboard 2')],
    ['whiteboard 2', [BOARD, REFUSED], 'camera', CAMERA],
    ['screen', [BOARD, REFUSED], 'whiteboard 2', SCREEN],
    ['screen', [LAYOUT, REFUSED], 'whiteboard 2', SCREEN],
    ['', ['/using_whiteboard', REFUSED], 'whiteboard 2', page('whiteboard 2')],
    ['', ['coursewares/list', REFUSED], 'document 2', page('document 2')],
    ['', ['online_teacher_list', REFUSED], 'screen', SCREEN],
    ['', [BOARD, LOST], 'whiteboard 2', page('whiteboard 2')],
    ['', [BOARD, UNANSWERED], 'whiteboard 2', page('whiteboard 2')],
    ['screen', [LAYOUT, LOST], 'whiteboard 2', page('whiteboard 2')],
    ['whiteboard 2', [LAYOUT, UNANSWERED], 'camera', CAMERA],
    ['whiteboard 2', [BOARD, LOST], 'camera', CAMERA],
    ['whiteboard 2', [BOARD, UNANSWERED], 'camera', CAMERA],
    ['', ['', late(1500)], 'whiteboard 2, 300 whiteboard 3, 300 whiteboard 4, 300 camera', CAMERA, 8000],
    ['whiteboard 2', [LAYOUT, late(5000)], 'camera, 1000 screen', SCREEN],
    ['', [BOARD, late(5000)], 'whiteboard 2, 1000 screen', SCREEN],
    ['', [LAYOUT, late(5000)], 'whiteboard 2, 1000 screen', SCREEN],
    ['whiteboard 4', ['', late(100)], 'deletion 2, 400 deletion 3', CAMERA],
  ])('%s, then with %j %s', async (before, trouble, presses, expected, within = SETTLED_MS) => {
    await press(before);
    await live.time.pass(9000);
    // Set only after the first phrase has settled, since its requests would otherwise use up a
    // fault meant for one request.
    live.faultOf = faultsOf(trouble);
    await press(presses);
    await live.time.pass(within);
    expect(shown()).toEqual(expected);
    // A late answer or another try could still undo the result, so it has to hold for a while
    // longer.
    await live.time.pass(SETTLED_MS);
    expect(shown()).toEqual(expected);
  });
});
