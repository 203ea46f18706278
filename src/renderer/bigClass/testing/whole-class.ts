/*
 * Puts four members' pages and a test platform into one room and compares what they hold.
 * `WholeClass.open` starts the platform, logs everybody in and makes the members, who have a page
 * only between `enter` and `leave`. Each visit gets its own network, which asks the room for a
 * fault and for the length of the way. All share the room's `time`, which has to be passed on for
 * anything to happen. `settle` does that in steps until `differences` finds none.
 */
import type { MemberRecord, RoleCode } from '@common/records';
import { LessonStates } from '@foundation/constants/lessons';
import { FaultyNetwork, type Fault } from '@foundation/testing/faulty-network';
import { loadPages } from '@foundation/testing/own-globals';
import { QuickTime } from '@foundation/testing/quick-time';
import { createSilentEngine } from '@foundation/testing/silent-engine';
import {
  startTestPlatform,
  type TestPlatform,
  type TestUser,
} from '../../../../platform/local-cloud/test-platform';
import type { Lesson } from '../../../../platform/local-cloud/world/model';
import { seenPicture, storedPicture, type Picture, type Sent } from './class-picture';
import type { ToolName } from './tools';
import type * as MemberPages from './member-page';
import type { MemberPage } from './member-page';

/** Whether they arrive changes nothing for anybody. */
const REPORTS = /^(report|log|local)\//;
/** A member who is gone without a message counts as present for five minutes. */
const LONGEST_CALM_MS = 6 * 60_000;
const LOOK_MS = 30_000;
/** Not in step with the looks. */
const TURN_S = 37;
const LESSON_ID = '1001';
const ENTRY = 'src/renderer/bigClass/testing/member-page.ts';

type LoadMember = Awaited<ReturnType<typeof loadMember>>;
export const loadMember = () => loadPages<typeof MemberPages>(ENTRY, ['@platform/im', 'pinyin-pro']);

/**
 * The accounts must exist on the platform, with these roles in the lesson: `open` looks for the
 * lesson by its id and the role together.
 */
const PEOPLE = {
  teacher: { phone: '13800000001', role: 0, userId: 'lt_1001_t1' },
  assistant: { phone: '13800000003', role: 2, userId: 'la_1001_a1' },
  student: { phone: '13800000011', role: 1, userId: 'lu_1001_s1' },
  student2: { phone: '13800000012', role: 1, userId: 'lu_1001_s2' },
} as const satisfies Record<string, { phone: string; role: RoleCode; userId: string }>;
export type Name = keyof typeof PEOPLE;
export const NAMES = Object.keys(PEOPLE) as Name[];

/**
 * One person of the class. `page` and `network` are there only while he is in the room. Methods
 * that use `page!` need him to have entered, and `recordOf` also needs the other one in his store;
 * `knows` and `sees` can be asked at any time and say false without a page.
 */
export class Member {
  page: MemberPage | undefined;
  network: FaultyNetwork | undefined;
  sent: Sent | undefined;
  /**
   * Does nothing until the first `enter`, so that `leave` also works for somebody who never came,
   * as at the room's end.
   */
  private close = () => {};

  constructor(
    readonly name: Name,
    private readonly room: WholeClass,
    private readonly user: TestUser,
    private readonly lesson: object,
  ) {}

  get userId(): string {
    return PEOPLE[this.name].userId;
  }

  enter(): void {
    const { role } = PEOPLE[this.name];
    const { time, platform, load, log } = this.room;
    // `faultOf` is read from the room at each request, because tests replace it while the pages
    // run; handing over the function itself would keep the first one. Reports never get a fault.
    const network = new FaultyNetwork(
      time,
      (path) => (REPORTS.test(path) ? undefined : this.room.faultOf(this.name, path)),
      this.room.wayTo,
    );
    const tell = (...words: unknown[]) => log(`${this.name}: ${words.map(String).join(' ')}`);
    const { exports, close } = load(network, tell);
    const settings = {
      token: this.user.token,
      role,
      bigClass: JSON.stringify({ ...this.lesson, roles: [role] }),
    };
    // `sent` shows what the page gives to the engine. It is new with each visit and stays after
    // `leave`.
    const { platform: av, sent } = createSilentEngine();
    this.page = exports.enterClass({ config: { platform: platform.cloud.origin }, settings }, av);
    this.network = network;
    this.sent = sent;
    this.close = close;
  }

  leave(): void {
    this.close();
    this.page = undefined;
    this.network = undefined;
  }

  /** A start that has failed leaves the user a button to reload the page. */
  reloadIfFailed(): void {
    // Reloading is leaving and entering: the new page has a new network and engine, and nothing of
    // the failed start is kept.
    if (!this.page?.hasFailed()) return;
    this.room.log(`${this.name} reloads`);
    this.leave();
    this.enter();
  }

  recordOf(name: Name): MemberRecord {
    // A copy, so that whatever an order does with the record doesn't write into the store's own.
    return { ...this.page!.stores.users.users[PEOPLE[name].userId]! } as MemberRecord;
  }

  knows({ name }: Member): boolean {
    return Boolean(this.page?.stores.users.users[PEOPLE[name].userId]);
  }

  /** On the podium. */
  sees({ name }: Member): boolean {
    return Boolean(this.page?.stores.room.onPlatformUserIdList.includes(PEOPLE[name].userId));
  }

  placeVideo(name: Name, flag: 0 | 1): void {
    const { _changeOnBoardStatus } = this.page!.podium;
    void _changeOnBoardStatus({ userInfo: this.recordOf(name), flag, onBoardDetail: { mode: 0 } });
  }

  /** At the own picture. */
  switchMicrophone(flag: 0 | 1): void {
    void this.page!.podium._changeRight('is_forbid_microphone', this.recordOf(this.name), flag);
  }

  reward(name: Name, action: 'add' | 'reduce'): void {
    this.page!.podium._sendRewardMsg(this.recordOf(name), action);
  }

  /** Does what a tool asks of a student. */
  reply(tool: ToolName): void {
    void this.page!.tools()?.reply(tool);
  }

  prolong(): void {
    this.page!.shell.receive('class-delay-callback', [true]);
  }

  /** Students take turns on the podium, or no more. */
  switchCarousel(): void {
    // Turns round what this member's own store says. Two leaders who see different states
    // therefore ask for opposite things.
    const { isOpenCarousel } = this.page!.stores.room.carousel;
    const data = { isOpenCarousel: !isOpenCarousel, carouselMode: 1, seconds: TURN_S };
    this.page!.shell.receive('global-module-update', [{ type: 'SYNC_CAROUSEL_STATE', data }]);
  }

  /** Presses something in the members' list. */
  order(type: number, name: Name, flag: 0 | 1): void {
    // Goes through the shell, as a message from another window would, and not straight to the
    // page's methods.
    const data = { userInfo: this.recordOf(name), userId: PEOPLE[name].userId, flag };
    this.page!.shell.receive('user-module-update', [{ type, data }]);
  }
}

/**
 * The room with all that its members share. The constructor is private because logging in and
 * finding the lessons take waiting; `open` does both, so a room always comes with its four
 * members.
 */
export class WholeClass {
  members = {} as Record<Name, Member>;
  journal: string[] = [];
  faultOf: (name: Name, path: string) => Fault | undefined = () => undefined;

  private constructor(
    readonly time: QuickTime,
    readonly platform: TestPlatform,
    readonly load: LoadMember,
    private readonly teacher: TestUser,
    /** Milliseconds to the server of a path and back. */
    readonly wayTo: (path: string) => number,
  ) {}

  static async open(load: LoadMember, wayTo: (path: string) => number): Promise<WholeClass> {
    const time = new QuickTime(new Date('2026-03-09T09:00:00'));
    const platform = await startTestPlatform();
    // `Promise.all` keeps the order of `NAMES`: the first user is the teacher, and each index
    // below fits its name.
    const users = await Promise.all(NAMES.map((name) => platform.login(PEOPLE[name].phone)));
    const room = new WholeClass(time, platform, load, users[0]!, wayTo);
    for (const [index, name] of NAMES.entries()) {
      const fields = { role_state: 2, lesson_state: 0, page: 1, pagesize: 999 };
      const { list } = await users[index]!.get('course/qv.big_class.lesson.user.list', fields);
      // The id alone might not be enough, since the list can hold the same lesson for another
      // role. The large page size brings the whole list at once.
      const lesson = list.find((one: any) => one.id === LESSON_ID && one.role === PEOPLE[name].role);
      room.members[name] = new Member(name, room, users[index]!, lesson);
    }
    return room;
  }

  /**
   * A field and not a method, because `enter` takes `log` out of the room and calls it without
   * `this`. A line starts with the time of day, as in 09:00:05.000.
   */
  log = (line: string): void => {
    this.journal.push(`${new Date().toISOString().slice(11, 23)} ${line}`);
  };

  async close(): Promise<void> {
    // The pages are closed first and get a second of the room's time to finish; after `end` there
    // is no more of it to pass.
    for (const member of Object.values(this.members)) member.leave();
    await this.time.pass(1000);
    // The platform's files can take several tries to delete, with pauses.
    this.time.end();
    await this.platform.close();
  }

  get present(): Member[] {
    return Object.values(this.members).filter(({ page }) => page);
  }

  /**
   * Looked up at each use, so that no lesson object from before a restart is kept.
   */
  private get lesson(): Lesson {
    const { lessons } = this.platform.cloud.services.world.data;
    return Object.values(lessons).find(({ id }) => id === LESSON_ID)!;
  }

  /** An administrator changes the podium: 0 has one place, 1 has six. */
  editPodium(platform_user: 0 | 1): void {
    // Returns at once. The change takes effect while the test lets time pass, amid whatever else
    // happens.
    void this.time.during(this.platform.hook('lesson', { lesson_id: LESSON_ID, platform_user }));
  }

  /** The server ends in the middle of everything, and starts again. */
  restartServer(): void {
    void this.time.during(this.platform.restart());
  }

  /** Time passes until everybody and the server hold the same; what is left of the differences. */
  async settle(): Promise<string[]> {
    // Up to twelve looks, half a minute apart, the first after half a minute. It stops at the
    // first agreement and otherwise returns what the last look found. A page that was just
    // reloaded is compared right away and has until the next look to catch up.
    let differences: string[] = [];
    for (let passed = 0; passed < LONGEST_CALM_MS; passed += LOOK_MS) {
      await this.time.pass(LOOK_MS);
      this.present.forEach((member) => member.reloadIfFailed());
      differences = await this.differences();
      if (differences.length === 0) break;
    }
    return differences;
  }

  /** Members whose view of the class differs from the server's, with the differences. */
  async differences(): Promise<string[]> {
    const ids = { app_id: 'demoshop', lesson_id: LESSON_ID };
    // Fetched once for all members, with the teacher's login and not through his page. So it works
    // while his line is cut.
    const list = await this.time.during(this.teacher.get('user/qv.big_class.user.list', ids));
    return this.present.flatMap((member) => {
      const stored = storedPicture(this.lesson, list, member.userId);
      const seen = seenPicture(member.page!, member.sent!);
      // The lesson is to be held again by then.
      if (seen.lesson === LessonStates.AFTER_CLASS && this.lesson.class_no) return [];
      // The rest of the state ends with the class.
      const parts = stored.lesson === LessonStates.AFTER_CLASS ? ['lesson'] : Object.keys(stored);
      // A part that the page gives as `undefined` isn't compared. The others are compared as JSON
      // text, so the order of lists and of keys counts: [1,2] and [2,1] differ. A difference reads
      // like 'student lesson: 1 ≠ 2', the member's view first and the server's second.
      return (parts as (keyof Picture)[])
        .filter((part) => seen[part] !== undefined)
        .filter((part) => JSON.stringify(seen[part]) !== JSON.stringify(stored[part]))
        .map(
          (part) => `${member.name} ${part}: ${JSON.stringify(seen[part])} ≠ ${JSON.stringify(stored[part])}`,
        );
    });
  }
}
