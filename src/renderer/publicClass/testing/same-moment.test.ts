import { afterAll, beforeAll, expect, test } from 'vitest';
import { Chance } from '@foundation/testing/seeded';
import type { Teacher } from './people';
import { LIVES, loadLivePages, WholeLive } from './whole-live';

const ROUNDS = 10;
const LONGEST_WAY_MS = 300;
/** The browser's picker closes after this time. */
const PICKER_MS = 500;
const SETTLED_MS = 12_000;

let live: WholeLive;
let host: Teacher;
let guest: Teacher;

beforeAll(async () => {
  live = await WholeLive.open(await loadLivePages(), LIVES.table, new Chance(1));
  [host, , guest] = live.teachers as [Teacher, Teacher, Teacher];
  for (const teacher of [host, guest]) teacher.enter();
  await live.time.pass(5000);
  await guest.page!.services.stage.join();
  await host.page!.tools()!.openDocument();
  host.page!.tools()!.live.press();
  await live.time.pass(SETTLED_MS);
});
afterAll(() => live.close());

const isSharing = ({ page }: Teacher) => page!.services.quorvoTrtc.screen.current.state !== 'none';

const SHOW = {
  async whiteboard({ page }: Teacher) {
    await live.time.pass(0);
    setTimeout(() => void page!.services.presentation.showWhiteboard(0), PICKER_MS);
  },
  async document({ page }: Teacher) {
    setTimeout(() => void page!.tools()!.showDocument(1), PICKER_MS);
  },
  async screen({ page }: Teacher) {
    page!.sharing.list();
    await page!.sharing.startScreenShare(page!.sharing.sources.value[0]!.source);
  },
};
type Kind = keyof typeof SHOW;

/** Who shows something, by the server's record, by the viewers' picture and by the teachers' own clients. */
function shown() {
  const { template, slides, board } = live.record.studio;
  const sharers = [host, guest].filter(isSharing).map(({ userId }) => userId);
  const presenters = [...slides.map(({ active_user_id }) => active_user_id), board.user_id].filter(Boolean);
  const believers = [host, guest]
    .filter(({ page }) => page!.stores.live.useCourseIsMe || page!.stores.teachers.useBoardIsMe)
    .map(({ userId }) => userId);
  const modes = [host, guest].map(({ page }) => page!.stores.bar.getUpdateTemplateParam.appendStream);
  return { stream: Number(template.append_stream), sharers, presenters, believers, modes };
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
])('a host’s %s and a guest’s %s at the same moment: one of them goes on', async (one, other) => {
  const chance = new Chance(1);
  for (let round = 0; round < ROUNDS; round += 1) {
    live.journal.length = 0;
    live.faultOf = (name, path) => {
      const kind = chance.oneOf(['late request', 'late answer'] as const);
      const ms = chance.between(0, LONGEST_WAY_MS);
      live.log(`${name} ${path} ${kind} ${ms}`);
      return { kind, ms };
    };
    await Promise.all([SHOW[one](host), SHOW[other](guest)]);
    await live.time.pass(SETTLED_MS);
    live.faultOf = () => undefined;
    const { stream, sharers, presenters, believers, modes } = shown();
    const found = { stream, sharers, presenters, believers, modes };
    const isShare = stream === 2;
    const winner = isShare ? live.record.studio.template.append_stream_id : presenters[0];
    expect(found, `round ${round}\n${live.journal.join('\n')}`).toEqual({
      stream: isShare ? 2 : 1,
      sharers: isShare ? [winner] : [],
      presenters: isShare ? [] : [winner],
      believers: isShare ? [] : [winner],
      modes: [stream, stream],
    });
    host.page!.tools()!.modes.choose('camera');
    host.page!.stores.bar.uiMode = 'board';
    host.page!.tools()!.modes.choose('camera');
    await live.time.pass(SETTLED_MS);
  }
});
