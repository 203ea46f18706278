/*
 * Plays a class by chance, one run for each seed: the members enter, the class begins, storms of
 * random acts and network faults pass over it, and it ends. After each stretch `agree` turns the
 * faults off and demands that no present member differs from the server. `happen` picks and does
 * one act and returns its line for the journal, which is shown when a check fails. The choices
 * come from generators made from the seed, so adding, removing or moving a draw changes the rest
 * of that seed's run.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import { anyFault, farServers } from '@foundation/testing/faulty-network';
import { Chance, trialsOf } from '@foundation/testing/seeded';
import { contestRandomSelect, contestTool } from './contested-tools';
import { TOOLS, type ToolName } from './tools';
import { loadMember, WholeClass, type Member } from './whole-class';

const { seeds, faults: faultRate } = trialsOf('CLASS');
const STORMS = 3;
const STEPS = 12;
const LONGEST_ORDER_MS = 20_000;
/** Either carries the room's messages alone. */
const CHANNELS = ['/local/im', '/socket.io'] as const;

let load: Awaited<ReturnType<typeof loadMember>>;
beforeAll(async () => void (load = await loadMember()));

/**
 * An act that is impossible just now returns `undefined` and another is drawn. The limit ends the
 * search when none of the chosen acts can be done.
 */
const MOST_TRIES = 50;
type Choice = (index: number) => boolean;
/** A storm has only some of the acts, and these often: what is rare among all of them meets itself there. */
function someActs(chance: Chance): Choice {
  // Decided when an act is first asked about and kept for the whole storm; `??=` leaves a stored
  // false as it is. Of the 22 acts about nine are in a storm.
  const choices: boolean[] = [];
  return (index) => (choices[index] ??= chance.isHit(0.4));
}

/** Something that happens in a class; told as a line of its journal. */
function happen(room: WholeClass, chance: Chance, isChosen: Choice): string {
  const { teacher, assistant, student, student2 } = room.members;
  // Until the room is shown there is nothing to press but "reload".
  const leaders = [teacher, assistant].filter(({ page }) => page?.tools() && !page.hasFailed());
  const leader = leaders.length > 0 ? chance.oneOf(leaders) : undefined;
  // The leader, the flag and the student are drawn once a step, before the act. Further tries in
  // the same step use the same ones.
  const flag = chance.oneOf([0, 1] as const);
  const someone = chance.oneOf([student, student2]);

  // The weight is how often an act stands in the list that is drawn from. The place in this list
  // is the index that `isChosen` remembers.
  const orders: [weight: number, act: () => string | undefined][] = [
    [4, () => order(Kinds.UPTO_PLATFORM_MSG, 'podium')],
    [2, () => order(Kinds.AUTH_MIC_MSG, 'microphone')],
    [1, () => order(Kinds.AUTH_CAMERA_MSG, 'camera')],
    [2, () => order(Kinds.AUTH_BOARD_MSG, 'board')],
    [2, () => moveOnBoard()],
    [1, () => orderAll(Kinds.AUTH_MIC_MSG, 'microphones')],
    [1, () => orderAll(Kinds.AUTH_BOARD_MSG, 'boards')],
    [1, () => order(Kinds.FORBIDDEN_WORD_MSG, 'words')],
    [1, () => muteAll()],
    [1, () => switchMicrophone()],
    [2, () => muteInBreak()],
    [1, () => reward()],
    [1, () => hideVideos()],
    [1, () => prolong()],
    [1, () => switchCarousel()],
    [1, () => editPodium()],
    [6, () => pressTool(chance.oneOf(TOOLS))],
    [4, () => reply(chance.oneOf(TOOLS), chance.oneOf(room.present))],
    [2, () => breakOff(chance.oneOf(room.present))],
    [2, () => lose(chance.oneOf(room.present), chance.oneOf(CHANNELS))],
    [2, () => comeOrGo(chance.oneOf([assistant, student, student2]))],
    [1, () => restartServer()],
  ];
  function order(kind: number, what: string) {
    // `order` copies the student's record out of the leader's own store, so he must have it there.
    if (!leader?.knows(someone)) return undefined;
    leader.order(kind, someone.name, flag);
    return `${leader.name}: ${what} of ${someone.name} ${flag}`;
  }
  function moveOnBoard() {
    if (!leader?.sees(someone)) return undefined;
    leader.placeVideo(someone.name, flag);
    return `${leader.name}: video of ${someone.name} on the board ${flag}`;
  }
  function orderAll(type: typeof Kinds.AUTH_MIC_MSG | typeof Kinds.AUTH_BOARD_MSG, what: string) {
    // Flag 0 goes out with `all: true`, flag 1 with `all: false`.
    void leader?.page!.services.courseManage.sendLessonParamsByIm({ type, data: { all: !flag, flag } });
    return `${leader?.name}: all ${what} ${flag}`;
  }
  function muteAll() {
    leader?.page!.muteAll(Boolean(flag));
    return `${leader?.name}: all words ${flag}`;
  }
  function switchMicrophone() {
    if (!someone.sees(someone)) return undefined;
    someone.switchMicrophone(flag);
    return `${someone.name}: own microphone ${flag}`;
  }
  /** The room hears it, the server doesn't. */
  function muteInBreak() {
    // Only a student who sees himself on the podium and whose engine sends sound has a microphone
    // to mute.
    const talkers = [student, student2].filter((one) => one.sees(one) && one.sent!.volume > 0);
    if (talkers.length === 0) return undefined;
    const talker = chance.oneOf(talkers);
    // Listens before the switch, so the success can't be missed, and stops at the first one. The
    // line breaks in that very moment, which is later than this step's own line; so the break gets
    // a journal line of its own.
    const stop = talker.page!.services.quorvoMsg.on(`sendCustomSuccess-${Kinds.AUTH_MIC_MSG}`, () => {
      stop();
      room.log(breakOff(talker));
    });
    talker.switchMicrophone(1);
    return `${talker.name}: own microphone 1, as his line breaks`;
  }
  function reward() {
    if (!leader?.knows(someone)) return undefined;
    leader.reward(someone.name, 'add');
    return `${leader.name}: reward for ${someone.name}`;
  }
  function hideVideos() {
    void leader?.page!.services.courseManage.hideVideoArea(Boolean(flag));
    return `${leader?.name}: videos hidden ${flag}`;
  }
  function prolong() {
    leader?.prolong();
    return `${leader?.name}: half an hour longer`;
  }
  function switchCarousel() {
    leader?.switchCarousel();
    return `${leader?.name}: carousel`;
  }
  function editPodium() {
    room.editPodium(flag);
    return `an administrator: podium ${flag}`;
  }
  function pressTool(tool: ToolName) {
    void leader?.page!.tools()?.press(tool);
    return `${leader?.name}: ${tool}`;
  }
  function reply(tool: ToolName, member: Member) {
    // Asks the member's own view: a tool he hasn't heard of yet can't be answered, even if it runs
    // for the others.
    if (!member.page!.tools()?.running.value[tool]) return undefined;
    member.reply(tool);
    return `${member.name} answers: ${tool}`;
  }
  function breakOff({ name, network }: Member) {
    const ms = chance.between(200, 40_000);
    network!.cut();
    // The timer keeps the network of this visit. If the member has left and come back meanwhile,
    // his new network isn't touched by it.
    setTimeout(() => network!.mend(), ms);
    return `${name} is cut off for ${ms} ms`;
  }
  function lose({ name, network }: Member, channel: string) {
    const ms = chance.between(200, 90_000);
    network!.lose(channel);
    setTimeout(() => network!.mend(), ms);
    return `${name} is without ${channel} for ${ms} ms`;
  }
  // The teacher is never among those who come and go, because the test begins and ends the class
  // on his page. The line is made after the act, so a page that is there now means that he has
  // just entered.
  function comeOrGo(member: Member) {
    if (member.page) member.leave();
    else member.enter();
    return `${member.name} ${member.page ? 'enters' : 'leaves'}`;
  }

  function restartServer() {
    room.restartServer();
    return 'the server starts anew';
  }

  // The filter comes first, while the index is still the place in `orders`. With only the podium
  // (4) and the microphone (2) chosen, the list has six entries and the podium is drawn four times
  // in six.
  const choices = orders
    .filter((_order, index) => isChosen(index))
    .flatMap(([weight, act]) => Array<typeof act>(weight).fill(act));
  for (let tries = 0; tries < MOST_TRIES && choices.length > 0; tries += 1) {
    const line = chance.oneOf(choices)();
    if (line) return line;
  }
  return 'nothing happens';
}

test.each(seeds)(
  'everybody and the server hold the same class after whatever happened: seed %i',
  async (seed) => {
    // The faults have a generator of their own, drawn from at each request. However many requests
    // the pages make, the acts stay the same.
    const [chance, faults] = [new Chance(seed), new Chance(-seed)];
    // The pages' own use of `Math.random` follows the seed too.
    vi.spyOn(Math, 'random').mockImplementation(new Chance(seed).next);
    const room = await WholeClass.open(load, farServers(new Chance(2000 + seed)));
    const disturb = () => {
      room.faultOf = (name, path) => {
        if (!faults.isHit(faultRate)) return undefined;
        const fault = anyFault(faults);
        room.log(`  ${name} ${path}: ${Object.values(fault).join(' ')}`);
        return fault;
      };
    };
    const agree = async () => {
      // The faults go first, since `settle` waits for an agreement that new ones could keep from
      // coming. Breaks that began in the storm may still run into the calm and end there.
      room.faultOf = () => undefined;
      room.log('calm');
      expect(await room.settle(), room.journal.join('\n')).toEqual([]);
    };
    try {
      const { teacher, assistant, student, student2 } = room.members;
      for (const member of [teacher, assistant, student]) member.enter();
      await room.time.pass(3000);
      disturb();
      // Not awaited, so that the second student comes in while the class is beginning.
      void teacher.page!.services.courseManage.classBegin();
      student2.enter();
      await room.time.pass(LONGEST_ORDER_MS);
      await agree();
      // A begin that was refused is pressed again.
      void teacher.page!.services.courseManage.classBegin();
      await room.time.pass(LONGEST_ORDER_MS);

      for (let storm = 0; storm < STORMS; storm += 1) {
        disturb();
        const acts = someActs(chance);
        for (let step = 0; step < STEPS; step += 1) {
          room.log(happen(room, chance, acts));
          // At most four seconds lie between two acts, while a break can last 40 and a lost
          // channel 90. So acts regularly fall into the breaks of earlier ones.
          await room.time.pass(chance.between(0, 4000));
        }
        await agree();
        // The contests start from a state that everybody shares and run without random faults,
        // which `agree` has turned off.
        await contestTool(room, chance);
        await agree();
        await contestRandomSelect(room, chance);
        await agree();
      }
      disturb();
      room.log('the class ends');
      void teacher.page!.services.courseManage.classOver();
      await room.time.pass(LONGEST_ORDER_MS);
      await agree();
    } finally {
      // Also after a failed check, so that neither the platform nor the pages live on into the
      // next seed.
      await room.close();
    }
  },
);
