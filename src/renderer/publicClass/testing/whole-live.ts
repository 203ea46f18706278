import {
  anyFault,
  farServers,
  FaultyNetwork,
  lateRequest,
  type Fault,
} from '@foundation/testing/faulty-network';
import { loadPages } from '@foundation/testing/own-globals';
import { QuickTime } from '@foundation/testing/quick-time';
import { Chance } from '@foundation/testing/seeded';
import type { TEduBoard } from '@platform/whiteboard';
import {
  startTestPlatform,
  type TestPlatform,
  type TestUser,
} from '../../../../platform/local-cloud/test-platform';
import type { Live } from '../../../../platform/local-cloud/world/model';
import type { Studio } from '../../../../platform/local-cloud/world/studio-model';
import type { UiMode } from '../constants/streams';
import { contradictions } from './contradictions';
import {
  pictureForTeacher,
  pictureForViewer,
  pictureOfTeacher,
  pictureOfViewer,
  type Picture,
} from './pictures';
import { Teacher, Viewer } from './people';
import type * as TeacherPages from './teacher-page';
import type * as ViewerPages from './viewer-page';

/** Whether they arrive changes nothing for anybody. */
const REPORTS = /^(report|log|local|error_report)\b/;
const CANCEL_DOCUMENTS = /cancel_courseware$/;
/** From the last answer to what viewers see. */
const LONGEST_REACTION_MS = 10_000;
/** The server counts a lost client as present for five minutes. */
const LONGEST_CALM_MS = 6 * 60_000;
const LOOK_MS = 30_000;

export async function loadLivePages() {
  const folder = 'src/renderer/publicClass/testing';
  return {
    teacher: await loadPages<typeof TeacherPages>(`${folder}/teacher-page.ts`, [
      '@platform/im',
      '@platform/whiteboard',
    ]),
    viewer: await loadPages<typeof ViewerPages>(`${folder}/viewer-page.ts`, []),
  };
}
export type LivePages = Awaited<ReturnType<typeof loadLivePages>>;

/** One presenter, or several teachers at a table. */
export const LIVES = { presenter: 'live_1', table: 'live_2' } as const;

/** A live with its server, and everybody who takes part in it. */
export class WholeLive {
  readonly journal: string[] = [];
  faultOf: (name: string, path: string) => Fault | undefined = () => undefined;
  /** The live's servers stand far away, for members who enter from now on. */
  isFar = false;
  /** Its server takes `cancel_courseware` for documents of the web page alone. */
  keepsDocuments = false;
  /** From now on the live is ended for good, not only paused. */
  isLastStorm = false;
  teachers: Teacher[] = [];
  /** What teachers have asked viewers to see, oldest first; without a kind when that was refused or is unclear. */
  readonly presses: { by: Teacher; kind: UiMode | undefined; at: number; wasOnStage?: boolean }[] = [];
  viewers: Viewer[] = [];

  private constructor(
    readonly time: QuickTime,
    readonly platform: TestPlatform,
    readonly pages: LivePages,
    readonly liveId: string,
    private readonly asker: TestUser,
    /** How people answer what they are asked. */
    readonly mood: Chance,
  ) {}

  static async open(pages: LivePages, liveId: string, mood: Chance): Promise<WholeLive> {
    const time = new QuickTime(new Date('2026-03-09T09:00:00'));
    const platform = await startTestPlatform();
    const login = (phone: number) => platform.login(String(phone));
    const users = await Promise.all(
      [13800000001, 13800000001, 13800000002, 13800000011, 13800000012].map(login),
    );
    const live = new WholeLive(time, platform, pages, liveId, users[0]!, mood);
    const [host, laptop, teacher, viewer, viewer2] = users.map(({ token }) => token) as [
      string,
      string,
      string,
      string,
      string,
    ];
    live.teachers = [
      new Teacher('host', 'u_t1', host, live),
      new Teacher('host’s laptop', 'u_t1', laptop, live),
      new Teacher('teacher', 'u_t2', teacher, live),
    ];
    if (liveId === LIVES.table) {
      const { token } = await login(13800000004);
      live.teachers.push(new Teacher('teacher2', 'u_t3', token, live));
    }
    live.viewers = [new Viewer('viewer', 'u_s1', viewer, live), new Viewer('viewer2', 'u_s2', viewer2, live)];
    const { materials } = platform.cloud.services.world.data;
    const handout = Object.values(materials).find(({ live_id }) => live_id === LIVES.presenter)!;
    materials.handout2 = { ...handout, id: 'handout2', live_id: LIVES.table };
    return live;
  }

  log = (line: string): void => {
    this.journal.push(`${new Date().toISOString().slice(11, 23)} ${line}`);
  };

  /** From now on a part of all requests fails. */
  disturb(chance: Chance, rate: number): void {
    this.faultOf = (name, path) => {
      // A teacher's next computer isn't always told that she is there already.
      if (path.endsWith('get_teacher_online_status') && chance.isHit(0.5)) return { kind: 'refusal' };
      // Who presents hangs on it: it comes after the stream as often as before it.
      const isLate = path.endsWith('change_lecturer');
      if (!isLate && !chance.isHit(rate)) return undefined;
      const fault = isLate ? lateRequest(chance, 3000) : anyFault(chance);
      this.log(`  ${name} ${path}: ${Object.values(fault).join(' ')}`);
      return fault;
    };
  }

  calm(): void {
    this.faultOf = () => undefined;
    this.log('calm');
  }

  get record(): Live & { studio: Studio } {
    return this.platform.cloud.services.world.data.lives[this.liveId] as Live & { studio: Studio };
  }

  networkOf = (name: string): FaultyNetwork =>
    new FaultyNetwork(
      this.time,
      (path) => {
        this.forgetEnded();
        if (this.keepsDocuments && CANCEL_DOCUMENTS.test(path)) return { kind: 'no effect' };
        return REPORTS.test(path) ? undefined : this.faultOf(name, path);
      },
      this.isFar ? farServers(this.mood) : undefined,
    );

  /** What a teacher shows ends when he leaves the stage. */
  private forgetEnded(): void {
    const latest = this.presses.at(-1);
    if (!latest) return;
    const isOnStage = latest.by.userId in this.record.studio.stage;
    if (latest.wasOnStage && !isOnStage) latest.kind = undefined;
    latest.wasOnStage ||= isOnStage;
  }

  async close(): Promise<void> {
    for (const person of [...this.teachers, ...this.viewers]) person.vanish();
    await this.time.pass(1000);
    // The platform's files can take several tries to delete, with pauses.
    this.time.end();
    await this.platform.close();
  }

  /** Until everything that was sent has been answered, and those answers have been obeyed. */
  private async hush(): Promise<void> {
    const everybody = [...this.teachers, ...this.viewers];
    do await this.time.pass(1000);
    while (everybody.some(({ network }) => network?.isBusy || network?.isDown));
    await this.time.pass(LONGEST_REACTION_MS);
  }

  /** Time passes until everybody and the server hold the same; what is left of the differences. */
  async settle(): Promise<string[]> {
    await this.hush();
    let differences = contradictions.press(this);
    if (differences.length > 0) return differences;
    for (let passed = 0; passed < LONGEST_CALM_MS; passed += LOOK_MS) {
      await this.time.pass(LOOK_MS);
      const wereHelped = this.teachers.map((teacher) => teacher.help());
      differences = await this.differences();
      if (differences.length === 0 && !wereHelped.includes(true)) break;
    }
    return differences;
  }

  /** Who sees another live than the server keeps, and what of it. */
  async differences(): Promise<string[]> {
    const { record, asker, platform } = this;
    const { alive_id, app_id } = record;
    const path = '_live_client_sever/_live_client/online_teacher_list';
    const list = await this.time.during(asker.get(path, { alive_id, app_id }));
    const boards = this.teachers.flatMap(({ name, page }) => {
      const { board } = page?.services.board ?? {};
      return board ? [{ name, state: JSON.stringify((board as TEduBoard).getState()) }] : [];
    });
    const now = platform.cloud.services.world.now();
    return [
      ...Object.values(contradictions).flatMap((look) => look(this)),
      ...boards
        .filter(({ state }) => state !== boards[0]!.state)
        .map(({ name, state }) => `${name} board: ${state} ≠ ${boards[0]!.state}`),
      ...this.teachers.flatMap(({ name, page, userId }) =>
        page
          ? differencesOf(
              name,
              pictureOfTeacher(page, userId, record),
              pictureForTeacher(record, list, userId, now),
            )
          : [],
      ),
      ...this.viewers.flatMap(({ name, page, userId }) =>
        page
          ? differencesOf(name, pictureOfViewer(page, record), pictureForViewer(record, list, userId, now))
          : [],
      ),
    ];
  }
}

const differencesOf = (name: string, seen: Picture, stored: Picture) =>
  Object.keys(stored)
    .filter((part) => JSON.stringify(seen[part]) !== JSON.stringify(stored[part]))
    .map((part) => `${name} ${part}: ${JSON.stringify(seen[part])} ≠ ${JSON.stringify(stored[part])}`);
