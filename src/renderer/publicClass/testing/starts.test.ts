/*
 * Plays the start of a live with simulated teachers and checks what its viewers are left with. A
 * test opens a live through `open`, presses what the teachers have on their pages, lets the live's
 * own clock pass and then compares `shown()`, which reads the server's record and no page. `live`,
 * `host` and `other` are shared by the tests and replaced by `open`, so a test that opens a second
 * live has to close the first one itself. Faults come in through `live.faultOf`, which picks
 * requests by the caller's name and the path.
 */
import { afterEach, expect, test } from 'vitest';
import { Chance } from '@foundation/testing/seeded';
import type { Teacher } from './people';
import { LIVES, loadLivePages, WholeLive } from './whole-live';

const SETTLED_MS = 15_000;

let live: WholeLive;
let host: Teacher;
let other: Teacher;

/** The host is in the room with a colleague, and a document is open. Each question is answered by yes. */
async function open(liveId: string, faultOf: WholeLive['faultOf'] = () => undefined): Promise<void> {
  live = await WholeLive.open(await loadLivePages(), liveId, new Chance(1));
  live.faultOf = faultOf;
  // Answers no longer depend on chance: `isHit` says yes and `between` gives its lower bound.
  Object.assign(live.mood, { isHit: () => true, between: (least: number) => least });
  // The second teacher is skipped and never enters.
  [host, , other] = live.teachers as [Teacher, Teacher, Teacher];
  for (const teacher of [host, other]) teacher.enter();
  // A page has no tools before its room is shown, so the entry needs this time before `tools()!`
  // can be used.
  await live.time.pass(5000);
  await host.page!.tools()!.openDocument();
}
afterEach(() => live.close());

const start = ({ page }: Teacher) => page!.tools()!.live.press();

/** What viewers get beside the cameras, and whose page the server takes for shown. */
function shown(): string {
  const { template, slides, board } = live.record.studio;
  // An open document goes before an active board: with `append_stream` 1 and a slide of user 7 the
  // result is "page, document of 7", whatever the board says. A missing `append_stream` counts as
  // 0, the camera, and without any page the second part is dropped.
  const document = slides.find(({ active_user_id }) => active_user_id);
  const page = document
    ? `document of ${document.active_user_id}`
    : board.active && `board of ${board.user_id}`;
  return [['camera', 'page', 'screen'][Number(template.append_stream ?? 0)], page].filter(Boolean).join(', ');
}

test.each<[string, (teacher: Teacher) => unknown]>([
  ['document', ({ page }) => page!.tools()!.showDocument(1)],
  ['board', ({ page }) => page!.services.presentation.showWhiteboard(0)],
])('a %s that a guest shows before a round table begins stays', async (kind, show) => {
  await open(LIVES.table);
  await other.page!.services.stage.join();
  await show(other);
  await live.time.pass(SETTLED_MS);
  start(host);
  await live.time.pass(SETTLED_MS);
  expect(shown()).toBe(`page, ${kind} of ${other.userId}`);
});

test('what a guest shows as a round table begins stays until the host chooses something else', async () => {
  await open(LIVES.table);
  await other.page!.services.stage.join();
  // Set only after the guest has joined, so that the delay meets the start and the document but
  // not his way on stage.
  live.faultOf = () => ({ kind: 'late answer', ms: 1000 });
  start(host);
  // Neither press is awaited: the start and the document are under way together, and the clock
  // moves on only below.
  void other.page!.tools()!.showDocument(1);
  await live.time.pass(SETTLED_MS);
  expect(shown()).toBe(`page, document of ${other.userId}`);
  void host.page!.services.presentation.showCamera();
  await live.time.pass(SETTLED_MS);
  expect(shown()).toBe('camera');
});

/** Viewers get the cameras alone, all the time. */
async function expectCameras(): Promise<void> {
  // Looks 30 times, every 500 ms, because a page that came up for a moment and went again would
  // escape a single look at the end.
  for (let passed = 0; passed < SETTLED_MS; passed += 500) {
    await live.time.pass(500);
    expect(shown()).toBe('camera');
  }
}

test('no page comes back with the start whose teacher has ended it, or whose presenter was refused', async () => {
  await open(LIVES.table);
  await other.page!.services.stage.join();
  await host.page!.tools()!.showDocument(1);
  await live.time.pass(SETTLED_MS);
  await host.page!.services.presentation.end();
  start(host);
  await expectCameras();
  // `open` below overwrites `live`, and `afterEach` closes just the live that is held then.
  await live.close();

  // The counter comes last in the condition, so it falls only for the guest's own
  // `update_template`: the first is refused, later ones pass.
  let refusals = 1;
  await open(LIVES.table, (name, path) =>
    name === other.name && path.endsWith('update_template') && refusals-- > 0
      ? { kind: 'refusal' }
      : undefined,
  );
  await other.page!.services.stage.join();
  await other.page!.tools()!.showDocument(1);
  await expectCameras();
});

test('a document that is shown just after the start outlives whatever the start still ends', async () => {
  await open(LIVES.presenter);
  // A cancel sent at the start arrives about 2500 ms later, thus after the document that is shown
  // at 1500 ms.
  live.faultOf = (_name, path) =>
    path.endsWith('cancel_courseware') ? { kind: 'late request', ms: 2500 } : undefined;
  start(host);
  await live.time.pass(1500);
  void host.page!.tools()!.showDocument(1);
  await live.time.pass(SETTLED_MS);
  expect(shown()).toBe(`page, document of ${host.userId}`);
});

test('what the former presenter has shown ends with a take-over, although a request is lost', async () => {
  await open(LIVES.presenter);
  live.keepsDocuments = true;
  start(host);
  await live.time.pass(SETTLED_MS);
  await host.page!.tools()!.showDocument(1);
  // Only the first `set_no_use` is lost; a repeated one gets through.
  let lost = 1;
  live.faultOf = (_name, path) =>
    path.endsWith('set_no_use') && lost-- > 0 ? { kind: 'lost request', ms: 0 } : undefined;
  start(other);
  await live.time.pass(SETTLED_MS);
  expect(shown()).toBe('camera');
});

test('a host who gets no place at his entry comes on stage later, at the latest with his start', async () => {
  let refusals = 2;
  const isTaken = (name: string, path: string) => name === 'host' && path.endsWith('v2/join_live');
  await open(LIVES.table, (...request) =>
    isTaken(...request) && refusals-- > 0 ? { kind: 'refusal' } : undefined,
  );
  // Reads `host` and `live` at each call, so it also serves the second live below.
  const isSeen = () => host.userId in live.record.studio.stage;
  expect(isSeen()).toBe(false);
  await live.time.pass(SETTLED_MS);
  expect(isSeen()).toBe(true);
  // Two entries were refused, yet the journal may tell of it just once.
  expect(live.journal.filter((line) => line.includes('Not now'))).toHaveLength(1);
  await live.close();

  // Refuses until the variable is set to 0 below; the condition reads it anew for each request.
  refusals = Infinity;
  await open(LIVES.table, (...request) =>
    isTaken(...request) && refusals > 0 ? { kind: 'refusal' } : undefined,
  );
  await other.page!.services.stage.join();
  await live.time.pass(SETTLED_MS);
  refusals = 0;
  start(host);
  await live.time.pass(5000);
  expect([isSeen(), live.record.studio.push.state]).toEqual([true, 1]);
});
