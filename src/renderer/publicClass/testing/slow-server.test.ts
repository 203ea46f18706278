import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Fault } from '@foundation/testing/faulty-network';
import { Chance } from '@foundation/testing/seeded';
import type { Teacher } from './people';
import { LIVES, loadLivePages, WholeLive } from './whole-live';

const SETTLED_MS = 30_000;
const BOARD = 'whiteboard/update_using_whiteboard';
const LAYOUT = 'v2/update_template';
const COURSEWARE = 'coursewares/update';
/** The browser's picker closes only after a while. */
const PICKER_MS = 500;

let live: WholeLive;
let host: Teacher;

beforeAll(async () => {
  live = await WholeLive.open(await loadLivePages(), LIVES.presenter, new Chance(1));
  live.mood.isHit = () => true;
  live.mood.between = (least) => least;
  host = live.teachers[0]!;
  host.enter();
  await live.time.pass(5000);
  await host.page!.tools()!.openDocument();
  host.page!.tools()!.live.press();
  await live.time.pass(SETTLED_MS);
  host.page!.services.board.addPage();
  host.page!.services.board.addPage();
  host.page!.services.board.addPage();
  await live.time.pass(1000);
});
afterAll(() => live.close());

const PRESS = {
  camera: () => host.page!.tools()!.modes.choose('camera'),
  courseware: () => host.page!.tools()!.modes.choose('course'),
  whiteboard: (page: number) => {
    host.page!.tools()!.modes.choose('board');
    void host.page!.services.presentation.showWhiteboard(page);
  },
  document: (page: number) => {
    host.page!.tools()!.modes.choose('course');
    void host.page!.tools()!.showDocument(page);
  },
  screen: () => {
    host.page!.sharing.list();
    void host.page!.sharing.startScreenShare(host.page!.sharing.sources.value[0]!.source);
  },
  'no screen': () => host.page!.sharing.stopScreenCapture(),
  deletion(page: number) {
    const { pages, remove } = host.page!.tools()!.whiteboards;
    void remove(pages.value[page]!);
  },
};
type Press = [after: number, what: keyof typeof PRESS, page?: number];

/** What viewers get, who presents it, and what the client believes. */
function shown() {
  const { template, slides, board } = live.record.studio;
  const { services, stores } = host.page!;
  const stream = Number(template.append_stream);
  const page = slides.find(({ active_user_id }) => active_user_id);
  return {
    seen: ['camera', page ? `document ${page.active_page}` : `whiteboard ${board.active_page}`, 'screen'][
      stream
    ],
    presenters: [...slides.map(({ active_user_id }) => active_user_id), board.user_id].filter(Boolean).length,
    isSharing: services.quorvoTrtc.screen.current.state !== 'none',
    next: stores.bar.getUpdateTemplateParam.appendStream,
  };
}
const CAMERA = { seen: 'camera', presenters: 0, isSharing: false, next: 0 };
const SCREEN = { seen: 'screen', presenters: 0, isSharing: true, next: 2 };
const page = (seen: string) => ({ seen, presenters: 1, isSharing: false, next: 1 });

async function press(presses: Press[]): Promise<void> {
  for (const [after, what, number = 0] of presses) {
    await live.time.pass(after || 1);
    void PRESS[what](number);
  }
}

beforeEach(async () => {
  live.faultOf = () => undefined;
  host.page!.sharing.stopScreenCapture();
  await live.time.pass(10_000);
  PRESS.courseware();
  PRESS.camera();
  await live.time.pass(SETTLED_MS);
  expect(shown()).toEqual(CAMERA);
});

/** The first request that ends so, and how. */
const once = (end: string, fault: Fault) => {
  let isOver = false;
  return (_name: string, path: string) => {
    if (isOver || !path.endsWith(end)) return undefined;
    isOver = true;
    return fault;
  };
};
const slow = (ms: number) => () => ({ kind: 'late answer', ms }) as const;
const lost = { kind: 'lost answer', ms: 10_000 } as const;
const gone = { kind: 'lost request', ms: 0 } as const;
const refused = { kind: 'refusal' } as const;

test.each<[string, WholeLive['faultOf'], Press[], Press[], object, number?]>([
  [
    'a document’s page takes the place of the shared screen',
    slow(5),
    [
      [0, 'document', 1],
      [9000, 'screen'],
    ],
    [[PICKER_MS + 50, 'document', 2]],
    page('document 3'),
  ],
  [
    'a document’s page takes the place of the shared screen later, too',
    slow(5),
    [
      [0, 'document', 1],
      [9000, 'screen'],
    ],
    [[9000, 'document', 2]],
    page('document 3'),
  ],
  ['a refused page', once(BOARD, refused), [], [[0, 'whiteboard', 1]], CAMERA],
  ['a refused picture of a page', once(LAYOUT, refused), [], [[0, 'whiteboard', 1]], CAMERA],
  ['a refused picture of a document', once(LAYOUT, refused), [], [[0, 'document', 1]], CAMERA],
  [
    'a refused document after a whiteboard',
    once(COURSEWARE, refused),
    [[0, 'whiteboard', 1]],
    [[9000, 'document', 1]],
    page('whiteboard 2'),
  ],
  [
    'a refused picture of a document after a whiteboard',
    once(LAYOUT, refused),
    [[0, 'whiteboard', 1]],
    [[9000, 'document', 1]],
    page('document 2'),
  ],
  [
    'a refused screen after a whiteboard',
    once(LAYOUT, refused),
    [[0, 'whiteboard', 1]],
    [[9000, 'screen']],
    page('whiteboard 2'),
  ],
  [
    'a refused camera after a whiteboard',
    once(LAYOUT, refused),
    [[0, 'whiteboard', 1]],
    [[9000, 'camera']],
    page('whiteboard 2'),
  ],
  ['a lost page', once(BOARD, gone), [], [[0, 'whiteboard', 1]], page('whiteboard 2')],
  ['a lost answer to a page', once(BOARD, lost), [], [[0, 'whiteboard', 1]], page('whiteboard 2')],
  ['a lost layout of a page', once(LAYOUT, gone), [], [[0, 'whiteboard', 1]], page('whiteboard 2')],
  ['the camera with a lost layout', once(LAYOUT, gone), [[0, 'whiteboard', 1]], [[9000, 'camera']], CAMERA],
  ['the camera with a lost answer', once(BOARD, lost), [[0, 'whiteboard', 1]], [[9000, 'camera']], CAMERA],
  ['the camera with a lost release', once(BOARD, gone), [[0, 'whiteboard', 1]], [[9000, 'camera']], CAMERA],
  [
    'the camera with a refused release',
    once(BOARD, refused),
    [[0, 'whiteboard', 1]],
    [[9000, 'camera']],
    CAMERA,
  ],
  [
    'three pages and the camera within a second',
    slow(1500),
    [],
    [
      [0, 'whiteboard', 1],
      [300, 'whiteboard', 2],
      [300, 'whiteboard', 3],
      [300, 'camera'],
    ],
    CAMERA,
    8000,
  ],
  [
    'a late camera and the screen shared since',
    once(LAYOUT, { kind: 'late answer', ms: 5000 }),
    [[0, 'whiteboard', 1]],
    [
      [9000, 'camera'],
      [1000, 'screen'],
    ],
    SCREEN,
  ],
  [
    'a late page and the screen shared since',
    once(BOARD, { kind: 'late answer', ms: 5000 }),
    [],
    [
      [0, 'whiteboard', 1],
      [1000, 'screen'],
    ],
    SCREEN,
  ],
  [
    'a late layout of a page and the screen shared since',
    once(LAYOUT, { kind: 'late answer', ms: 5000 }),
    [],
    [
      [0, 'whiteboard', 1],
      [1000, 'screen'],
    ],
    SCREEN,
  ],
  [
    'two whiteboards deleted, the second is on show',
    slow(100),
    [[0, 'whiteboard', 3]],
    [
      [9000, 'deletion', 1],
      [400, 'deletion', 2],
    ],
    CAMERA,
  ],
])('%s', async (_what, faults, before, presses, expected, within = SETTLED_MS) => {
  live.faultOf = faults === slow(5) ? faults : () => undefined;
  await press(before);
  live.journal.length = 0;
  const [first, ...others] = presses;
  await live.time.pass(first![0] || 1);
  live.faultOf = faults;
  await press([[0, first![1], first![2]], ...others]);
  await live.time.pass(within);
  expect(shown()).toEqual(expected);
  await live.time.pass(SETTLED_MS);
  expect(shown()).toEqual(expected);
});
