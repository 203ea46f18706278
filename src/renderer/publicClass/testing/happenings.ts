import { isSystemNotice } from '@foundation/language/system-notices';
import type { Chance } from '@foundation/testing/seeded';
import type { UiMode } from '../constants/streams';
import type { Teacher, Viewer } from './people';
import type { WholeLive } from './whole-live';

const SIGN_IN_S = 60;
const LINKED = 3;

type Act = () => string | undefined;

/** Something that happens in a live; told as a line of its journal. */
export function happen(live: WholeLive, chance: Chance): string {
  const teachers = live.teachers.filter(({ canPress }) => canPress);
  const viewers = live.viewers.filter(({ page }) => page);
  const text = `message ${live.journal.length}`;
  const choices = [
    ...(teachers.length > 0
      ? ofTeacher(chance.oneOf(teachers), chance.oneOf(live.viewers), text, chance)
      : []),
    ...(viewers.length > 0 ? ofViewer(chance.oneOf(viewers), text, chance) : []),
    ...ofEverybody(live, chance),
  ].flatMap(([weight, act]) => Array<Act>(weight).fill(act));
  for (;;) {
    const line = chance.oneOf(choices)();
    if (line) return line;
  }
}

type Choice = [weight: number, act: Act];
function ofTeacher({ name, userId, page }: Teacher, viewer: Viewer, text: string, chance: Chance): Choice[] {
  const { services, stores } = page!;
  const tools = page!.tools()!;
  const { stage, moderation, presentation } = services;
  const { room, students, teachers, muted, bar } = stores;
  const student = { id: viewer.userId, name: viewer.name };
  const isHere = (list: readonly { user_id: string }[]) => list.some(({ user_id }) => user_id === student.id);
  const colleague = teachers.getOnlineUsers.find(({ user_id }) => user_id !== userId);
  const does =
    (what: string, isPossible: boolean | undefined, act: () => unknown): Act =>
    () => {
      if (!isPossible) return undefined;
      const done = act();
      if (done instanceof Promise) done.catch((error) => log(`${what}: ${error}`));
      return `${name}: ${what}`;
    };
  const log = (_line: string) => {};

  const isTable = room.isRoundTable;
  const person = colleague && { id: colleague.user_id, name: colleague.user_name };
  const isColleagueOn = Number(colleague?.on_stage) === 1;
  const row = tools.chat.rows.at(-chance.between(1, 5));
  const mayTakeBack = row && !row.state && (row.isOwn || !row.isTeacher) && !isSystemNotice(row.text);
  const place = chance.between(0, 2);
  const isBoard = bar.uiMode === 'board';
  const isCourse = bar.uiMode === 'course';
  const last = tools.whiteboards.pages.value[place];
  const document = stores.live.coursewareSelected;
  const mode = chance.oneOf<UiMode>(['camera', 'board', 'course', 'camera']);
  return [
    [isTable ? 1 : 3, does('presses the button of the live', !isTable || room.isHost, tools.live.press)],
    [3, does('presses the guest’s button', isTable && !room.isHost, () => tools.guest.step.value?.run())],
    [
      4,
      does('answers an applying teacher', room.isHost && teachers.applyUsers.length > 0, () =>
        chance.isHit(0.8) ? stage.host.agree(person ?? student) : stage.host.refuse(person ?? student),
      ),
    ],
    [
      2,
      does('invites the other teacher', isTable && room.isHost && !!person && !isColleagueOn, () =>
        stage.host.invite(person!),
      ),
    ],
    [
      1,
      does('ends the other’s link', isTable && room.isHost && isColleagueOn, () =>
        stage.host.endLink(person!),
      ),
    ],
    [4, does('accepts the invitation', Boolean(teachers.invitation), () => stage.guest.accept())],
    [1, does('declines the invitation', Boolean(teachers.invitation), () => stage.guest.decline())],

    [4, does(`agrees to ${student.name}`, isHere(students.applyList), () => stage.students.agree(student))],
    [1, does(`refuses ${student.name}`, isHere(students.applyList), () => stage.students.refuse(student))],
    [
      2,
      does(`invites ${student.name}`, !isHere(students.onStageList), () =>
        stage.inviteStudent(student, 1, 1),
      ),
    ],
    [
      1,
      does(`cancels the invitation of ${student.name}`, isHere(students.countdownList), () =>
        stage.students.cancelInvite(student),
      ),
    ],
    [
      1,
      does(`ends the link of ${student.name}`, isHere(students.onStageList), () =>
        stage.students.end(student),
      ),
    ],
    [2, does('opens or closes applications', true, tools.connecting.toggle)],

    [1, does(`mutes ${student.name}`, !muted.getIfForbid(student.id), () => moderation.mute(student))],
    [1, does(`unmutes ${student.name}`, muted.getIfForbid(student.id), () => moderation.unmute(student))],
    [1, does('mutes everybody, or nobody', true, () => tools.switches.toggle('forbid_talk'))],
    [2, does(`writes “${text}”`, true, () => tools.say(text))],
    [1, does(`takes “${row?.text}” back`, mayTakeBack, () => moderation.recall(row!.id, row!.author))],

    [2, does('starts a sign-in', true, () => tools.signIn.start(SIGN_IN_S))],
    [1, does('ends the sign-in', stores.interaction.signCutDown > 0, () => tools.signIn.end())],
    [2, does('switches the camera', true, () => stage.devices.switchCamera(!bar.iscameraOn))],
    [2, does('switches the microphone', true, () => stage.devices.switchMicrophone(!bar.micOn))],
    [3, does(`chooses ${mode}`, true, () => tools.modes.choose(mode))],
    [2, does(`shows whiteboard ${place}`, isBoard, () => presentation.showWhiteboard(place))],
    [1, does('adds a whiteboard', isBoard, tools.whiteboards.add)],
    [1, does('deletes a whiteboard', isBoard && !!last, () => tools.whiteboards.remove(last!))],
    [2, does('opens a document', isCourse, tools.openDocument)],
    [3, does(`shows page ${place} of the document`, isCourse && !!document, () => tools.showDocument(place))],
    [1, does('closes the document', isCourse && !!document, () => tools.courseware.close(document!))],
    [3, does('turns the page', isBoard || isCourse, () => presentation.turn(chance.oneOf([1, -1] as const)))],
    [1, does('chooses another layout', !isTable, () => tools.layOut(chance.between(0, 5)))],
  ];
}

function ofViewer(viewer: Viewer, text: string, chance: Chance): Choice[] {
  const { name, page } = viewer;
  const state = page!.live.state.value;
  const talk = page!.talk();
  const link = state?.connection;
  const does =
    (what: string, isPossible: boolean | undefined, act: () => unknown): Act =>
    () => {
      if (!isPossible) return undefined;
      act();
      return `${name}: ${what}`;
    };
  const isInvited = link?.state === 1 && link.type === 2;
  return [
    [
      4,
      does('applies', state?.takes_applications && !link, () => viewer.apply(chance.oneOf([1, 2] as const))),
    ],
    [1, does('withdraws', link?.state === 1 && link.type === 1, () => viewer.act('withdraw'))],
    [4, does('accepts', isInvited, () => viewer.act('accept'))],
    [1, does('refuses', isInvited, () => viewer.act('refuse'))],
    [1, does('leaves the stage', link?.state === LINKED, () => viewer.act('interrupt'))],
    [2, does('signs in', state?.sign_in && !state.sign_in.signed, () => viewer.act('sign'))],
    [2, does(`writes “${text}”`, talk && !state?.silenced, () => talk!.say(text, false))],
  ];
}

function ofEverybody({ teachers, viewers }: WholeLive, chance: Chance): Choice[] {
  const everybody = [...teachers, ...viewers];
  const someone = chance.oneOf(everybody);
  const ms = chance.between(200, 40_000);
  return [
    [
      3,
      () => {
        if (!someone.network) return undefined;
        someone.breakOff(ms);
        return `${someone.name} is cut off for ${ms} ms`;
      },
    ],
    [
      6,
      () => {
        if (someone.page) return undefined;
        someone.enter();
        return `${someone.name} enters`;
      },
    ],
    [
      1,
      () => {
        // An order that is still on its way ends with its window.
        if (!someone.page || someone.network?.isBusy) return undefined;
        someone.vanish();
        return `${someone.name}’s window is gone`;
      },
    ],
    [
      1,
      () => {
        const teacher = chance.oneOf(teachers);
        if (!teacher.canPress) return undefined;
        void teacher.page!.home.leave();
        return `${teacher.name} leaves`;
      },
    ],
  ];
}
