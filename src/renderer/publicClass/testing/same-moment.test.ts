/*
 * Lets the host and a guest of a round table begin to show something at the same moment, for each
 * pair of kinds, while requests or answers are late by up to 300 ms. Afterwards the server's
 * records and both clients have to agree on a single presenter. One live serves all pairs, so each
 * round has to end its presentation before the next begins.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Chance } from '@foundation/testing/seeded';
import type { Teacher } from './people';
import type { TeacherPage } from './teacher-page';
import { LIVES, loadLivePages, WholeLive } from './whole-live';

const ROUNDS = 5;
const LONGEST_WAY_MS = 300;
/**
 * The same as the shortest time that a teacher's picker takes, which the fixed mood below makes
 * the only one, so all three kinds begin together.
 */
const PICKER_MS = 500;
const SETTLED_MS = 12_000;

let live: WholeLive;
let host: Teacher;
let guest: Teacher;

beforeAll(async () => {
  live = await WholeLive.open(await loadLivePages(), LIVES.table, new Chance(1));
  // Whoever chooses a screen gets it at once.
  Object.assign(live.mood, { isHit: () => true, between: (least: number) => least });
  [host, , guest] = live.teachers as [Teacher, Teacher, Teacher];
  for (const teacher of [host, guest]) teacher.enter();
  await live.time.pass(5000);
  await guest.page!.services.stage.join();
  await host.page!.tools()!.openDocument();
  host.page!.tools()!.live.press();
  await live.time.pass(SETTLED_MS);
});
afterAll(() => live.close());

/** How each begins; the browser's picker closes only after a while. */
const SHOW = {
  whiteboard: ({ page }: Teacher) =>
    setTimeout(() => void page!.services.presentation.showWhiteboard(0), PICKER_MS),
  document: ({ page }: Teacher) => setTimeout(() => void page!.tools()!.showDocument(1), PICKER_MS),
  screen({ page }: Teacher) {
    // The sources are read right after this, so the list has to be asked for first.
    page!.sharing.list();
    void page!.sharing.startScreenShare(page!.sharing.sources.value[0]!.source);
  },
};
type Kind = keyof typeof SHOW;

/** Who shows something: by the server's records, and as both clients have it. */
function shown() {
  const { template, slides, board } = live.record.studio;
  const idsOf = (isOne: (page: TeacherPage) => boolean) =>
    [host, guest].filter(({ page }) => isOne(page!)).map(({ userId }) => userId);
  // Lists rather than single names, so that two winners show up as two entries.
  return {
    stream: Number(template.append_stream),
    sharers: idsOf(({ services }) => services.quorvoTrtc.screen.current.state !== 'none'),
    presenters: [...slides.map(({ active_user_id }) => active_user_id), board.user_id].filter(Boolean),
    believers: idsOf(({ stores }) => stores.live.useCourseIsMe || stores.teachers.useBoardIsMe),
    /** What the next layout of each client brings. */
    next: [host, guest].map(({ page }) => page!.stores.bar.getUpdateTemplateParam.appendStream),
  };
}

test.each<[Kind, Kind]>([
  ['whiteboard', 'whiteboard'],
  ['whiteboard', 'document'],
  ['whiteboard', 'screen'],
  ['document', 'whiteboard'],
  ['document', 'document'],
  ['document', 'screen'],
  ['screen', 'whiteboard'],
  ['screen', 'document'],
  ['screen', 'screen'],
])('host: %s, guest: %s at the same moment: the one whom viewers see goes on', async (one, other) => {
  const chance = new Chance(1);
  for (let round = 0; round < ROUNDS; round += 1) {
    live.faultOf = () => ({
      kind: chance.oneOf(['late request', 'late answer'] as const),
      ms: chance.between(0, LONGEST_WAY_MS),
    });
    SHOW[one](host);
    SHOW[other](guest);
    await live.time.pass(SETTLED_MS);
    live.faultOf = () => undefined;
    const found = shown();
    const isScreen = found.stream === 2;
    // A screen is known by the id in the layout, a page by whoever is its presenter.
    const seen = isScreen ? live.record.studio.template.append_stream_id : found.presenters[0];
    // If nobody presents, the expected list holds one undefined and doesn't equal the empty one,
    // so a round that both have lost fails as well.
    expect(found, `round ${round}`).toEqual({
      stream: isScreen ? 2 : 1,
      sharers: isScreen ? [seen] : [],
      presenters: isScreen ? [] : [seen],
      believers: isScreen ? [] : [seen],
      next: [found.stream, found.stream],
    });
    // It is the host who ends it, whichever of the two went on.
    await host.page!.services.presentation.end();
    await live.time.pass(SETTLED_MS);
  }
});
