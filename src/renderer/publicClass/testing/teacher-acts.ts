/*
 * Lists what a simulated teacher can press at this moment, each act with its weight, the words for
 * the journal and the function that does it. The groups read the stores and tools of the teacher's
 * page; where a condition fails, a falsy value stands in place of the weight. The functions rely
 * on the state the list was made from, so a list is good for the present moment and has to be made
 * anew after something has happened. Acts that change the picture also tell the teacher what
 * viewers have to get from then on. The page must exist and its room be shown, since
 * `page!.tools()!` is read at once.
 */
import { ChatKind } from '@common/live-messages';
import { isSystemNotice } from '@foundation/language/system-notices';
import type { Chance } from '@foundation/testing/seeded';
import type { UiMode } from '../constants/streams';
import { isQuestion } from '../interaction/chat/chat-row';
import type { Act, Teacher, Viewer } from './people';

const SIGN_IN_S = 60;

export function teacherActs(
  teacher: Teacher,
  viewer: Viewer,
  text: string,
  chance: Chance,
  isPresenterAway: boolean,
): Act[] {
  // Making the list already draws from `chance`, in this order. Moving a group, or adding a draw
  // to one, changes what a given seed plays.
  return [
    ...aboutLive(teacher, isPresenterAway),
    ...aboutTeachers(teacher, chance),
    ...aboutStudent(teacher, viewer),
    ...aboutTalk(teacher, text, chance),
    ...aboutPicture(teacher, chance),
    ...aboutDevices(teacher, chance),
  ];
}

function aboutLive({ page }: Teacher, isPresenterAway: boolean): Act[] {
  const { stores, home } = page!;
  const { press } = page!.tools()!.live;
  const { inClass } = stores.live;
  const { room } = stores;
  // Outside a round table whoever is in the room may start; at a round table only the host may.
  const mayStart = !room.isRoundTable || room.isHost;
  // Somebody else’s live is taken over now and then, above all when he has lost the network.
  const weight = room.streamPushing && !isPresenterAway ? 1 : 6;
  // While a stream runs and its presenter is there, starting weighs 1; without a stream, or with
  // the presenter away, it weighs 6.
  return [
    [mayStart && !inClass && weight, 'starts the live', press],
    [mayStart && inClass && 1, 'pauses the live', press],
    [1, 'leaves', home.leave],
  ];
}

/** At a round table. */
function aboutTeachers({ page, userId }: Teacher, chance: Chance): Act[] {
  const { stores, services } = page!;
  const { room, teachers } = stores;
  if (!room.isRoundTable) return [];
  const { stage } = services;
  if (!room.isHost) {
    const { step } = page!.tools()!.guest;
    // The label is built even when there is no step, hence `?.`; the function reads the step again
    // when it is pressed. Off stage the step weighs 12, on stage 1, so a guest tends to come on
    // stage and to remain there.
    return [
      [step.value && (teachers.onStage ? 1 : 12), `presses “${step.value?.label}”`, () => step.value!.run()],
      [teachers.invitation && 20, 'accepts the invitation', () => stage.guest.accept()],
      [teachers.invitation && 1, 'declines the invitation', () => stage.guest.decline()],
    ];
  }
  const others = teachers.getOnlineUsers.filter(({ user_id }) => user_id !== userId);
  // One colleague is drawn for the whole list, so that all the host's acts below concern the same
  // guest. Nothing is drawn when nobody else is online.
  const other = others.length > 0 ? chance.oneOf(others) : undefined;
  const guest = { id: other?.user_id ?? '', name: other?.user_name ?? '' };
  const isOn = other?.on_stage === 1;
  const isInvited = Boolean(stores.timers.timers[guest.id]?.left.inviting);
  const hasApplied = teachers.applyUsers.some(({ teacherId }) => teacherId === guest.id);
  // Whether the host agrees is drawn when the act runs, not when it is listed: eight times in ten
  // he does.
  return [
    [hasApplied && 30, 'answers the guest', () => stage.host[chance.isHit(0.8) ? 'agree' : 'refuse'](guest)],
    [other && !isOn && 6, 'invites the guest', () => stage.host.invite(guest)],
    [isInvited && 3, 'calls the guest off', () => stage.host.cancelInvite(guest)],
    [isOn && 1, 'ends the guest’s link', () => stage.host.endLink(guest)],
  ];
}

function aboutStudent({ page }: Teacher, viewer: Viewer): Act[] {
  const { stores, services } = page!;
  const { room, students, teachers, muted } = stores;
  const { moderation, stage } = services;
  const student = { id: viewer.userId, name: viewer.name };
  const { name } = student;
  const isIn = (list: readonly { user_id: string }[]) => list.some(({ user_id }) => user_id === student.id);
  const isMuted = muted.getIfForbid(student.id);
  const linked = teachers.getOnStageUsers.find(({ user_id }) => user_id === student.id);
  // A student can be linked only while the live is streaming and this teacher is on stage himself.
  const mayLink = room.isStreaming && teachers.onStage;
  // Someone who has applied, is being invited or is on stage already gets no further invitation.
  const isNew = ![students.applyList, students.countdownList, students.onStageList].some(isIn);
  return [
    [mayLink && isIn(students.applyList) && 20, `agrees to ${name}`, () => stage.students.agree(student)],
    [mayLink && isIn(students.applyList) && 1, `refuses ${name}`, () => stage.students.refuse(student)],
    [mayLink && isNew && !isMuted && 3, `invites ${name}`, () => stage.inviteStudent(student, 1, 1)],
    [isIn(students.countdownList) && 1, `calls ${name} off`, () => stage.students.cancelInvite(student)],
    [isIn(students.onStageList) && 1, `ends the link of ${name}`, () => stage.students.end(student)],
    [linked && 2, `switches ${name}’s microphone`, () => stage.devices.switchOthersMicrophone(linked!)],
    [
      mayLink && (room.openStuMeeting ? 1 : 5),
      'opens or closes applications',
      page!.tools()!.connecting.toggle,
    ],
    [!isMuted && 1, `mutes ${name}`, () => moderation.mute(student)],
    [isMuted && 2, `unmutes ${name}`, () => moderation.unmute(student)],
  ];
}

function aboutTalk({ page }: Teacher, text: string, chance: Chance): Act[] {
  const { services, stores } = page!;
  const { chat, say, offer, signIn, switches } = page!.tools()!;
  // One of the last five rows. A shorter chat gives `undefined`, so each use below checks `row`
  // first or reads it with `?.`.
  const row = chat.rows.at(-chance.between(1, 5));
  // A teacher takes back his own rows and those of viewers, but not a colleague's, a system notice
  // or a row that still carries a state.
  const mayTakeBack = row && !row.state && (row.isOwn || !row.isTeacher) && !isSystemNotice(row.text);
  const isSaid = row && !row.state && !row.isTeacher && row.kind === ChatKind.text;
  const { moderation } = services;
  const isSignIn = stores.interaction.signCutDown > 0;
  const isSilent = stores.room.roomInfo.forbid_talk === 1;
  return [
    [3, `writes “${text}”`, () => say(text)],
    [1, `offers “${text}”`, () => offer(text)],
    [
      isSaid && row.type === 0 && 1,
      `makes “${row?.text}” a question`,
      () => moderation.markAsQuestion(row!.id),
    ],
    [isSaid && isQuestion(row) && 6, `answers “${row?.text}” by “${text}”`, () => say(text, row)],
    [mayTakeBack && 1, `takes “${row?.text}” back`, () => moderation.recall(row!.id, row!.author)],
    [
      isSilent ? 3 : 1,
      isSilent ? 'lets everybody write' : 'mutes everybody',
      () => switches.toggle('forbid_talk'),
    ],
    [!isSignIn && 2, 'starts a sign-in', () => signIn.start(SIGN_IN_S)],
    [isSignIn && 1, 'ends the sign-in', signIn.end],
  ];
}

export function aboutPicture(teacher: Teacher, chance: Chance): Act[] {
  const { services, stores, sharing } = teacher.page!;
  const { presentation } = services;
  const { bar, live, room, teachers } = stores;
  const { modes, whiteboards, courseware, openDocument, showDocument } = teacher.page!.tools()!;
  const isSharing = services.quorvoTrtc.screen.current.state !== 'none';
  // The share takes the first source straight after `list()`, without waiting, so at least one
  // source has to be there as soon as `list()` returns.
  const shareScreen = () => {
    sharing.list();
    return sharing.startScreenShare(sharing.sources.value[0]!.source);
  };
  const latest = teacher.latestPress;
  const place = chance.between(0, 2);
  const isBoard = bar.uiMode === 'board';
  const isCourse = bar.uiMode === 'course';
  const document = live.coursewareSelected;
  const isDocumentShown = document !== undefined && courseware.isShown(document);
  // Tells whether closing the document changes what this teacher wants viewers to get. It does
  // when a page of it was his latest press, or when it is shown and he has not turned to a screen
  // since. With a shown document and `latest` at "screen" this is false, and closing leaves his
  // wish as it is.
  const isDocumentWanted = latest === 'course' || (isDocumentShown && latest !== 'screen');
  const sharer = teachers.getScreenSharingUser?.user_id ?? teacher.userId;
  const board = whiteboards.pages.value[place];
  // Place 0 never counts as a shown board, so deleting it does not announce the camera.
  const isBoardShown = place > 0 && place === whiteboards.shownIndex.value;
  // Turning changes the picture only when no screen is shared and the page on view is this
  // teacher's own; otherwise he just leafs through his pages and nothing is expected.
  const isTurning = !isSharing && ((isBoard && teachers.useBoardIsMe) || (isCourse && live.useCourseIsMe));
  // A new board reaches viewers at once only if a board is on stage and no courseware is active.
  const addsToPicture = teachers.boardOnStage && !live.coursewareActive;
  // Others are only asked to give way now and then.
  const mayShow = room.isRoundTable ? teachers.onStage : !presentation.isInterrupting() || chance.isHit(0.1);
  /** The presentation that viewers have to get; `undefined` when the press changes nothing for them. */
  const pressing = (kind: UiMode | undefined, run: () => unknown) => () => {
    // The expectation is noted before the act runs, so it already holds while the requests are
    // under way.
    if (kind) teacher.shows(kind);
    return run();
  };
  return [
    [!isBoard && 3, 'chooses the whiteboard', () => modes.choose('board')],
    [!isCourse && 3, 'chooses courseware', () => modes.choose('course')],
    [bar.uiMode !== 'camera' && 1, 'chooses the camera', pressing('camera', () => modes.choose('camera'))],
    [
      isBoard && board !== undefined && mayShow && 12,
      `shows whiteboard ${place}`,
      pressing('board', () => presentation.showWhiteboard(place)),
    ],
    [
      isBoard && mayShow && 2,
      'adds a whiteboard',
      pressing(addsToPicture ? 'board' : undefined, whiteboards.add),
    ],
    [
      isBoard && board !== undefined && 1,
      `deletes whiteboard ${place}`,
      pressing(isBoardShown ? 'camera' : undefined, () => whiteboards.remove(board!)),
    ],
    [isCourse && !document && 12, 'opens a document', openDocument],
    [
      isCourse && mayShow && document && 12,
      `shows page ${place} of the document`,
      pressing('course', () => showDocument(place)),
    ],
    [
      isCourse && document && 1,
      'closes the document',
      // A teacher who closes it just after he has shown it wants neither; a screen shared since then stays, and so may
      // a colleague's that came at the same moment as the document.
      () => {
        // The camera is expected only if nobody else shares a screen; with a colleague's share
        // running the outcome is left open by `undefined`.
        if (isDocumentWanted) teacher.shows(sharer === teacher.userId ? 'camera' : undefined);
        else teacher.mayEnd();
        return courseware.close(document!);
      },
    ],
    [
      (isBoard || isCourse) && 4,
      'turns the page',
      pressing(isTurning ? bar.uiMode : undefined, () => presentation.turn(chance.oneOf([1, -1] as const))),
    ],
    [mayShow && (isSharing ? 1 : 2), 'chooses a screen to share', shareScreen],
    [
      isSharing && 2,
      'ends the share',
      () => {
        // A teacher who has chosen a page meanwhile may mean either.
        teacher.shows(latest === 'screen' ? 'camera' : undefined);
        return sharing.stopScreenCapture();
      },
    ],
  ];
}

function aboutDevices({ page }: Teacher, chance: Chance): Act[] {
  const { stage } = page!.services;
  const { bar, room, teachers } = page!.stores;
  const place = chance.between(0, 2);
  // The order is reversed on a copy, since `reverse` works in place and would otherwise change the
  // array the store handed out. It takes at least two on stage. Layouts are for lives that are no
  // round table.
  return [
    [2, 'switches the camera', () => stage.devices.switchCamera(!bar.iscameraOn)],
    [2, 'switches the microphone', () => stage.devices.switchMicrophone(!bar.micOn)],
    [
      teachers.getOnStageCount > 1 && teachers.onStage && 2,
      'orders the pictures anew',
      () => stage.order([...teachers.getOnStageUserIds].reverse()),
    ],
    [
      !room.isRoundTable && teachers.onStage && 2,
      `chooses layout ${place}`,
      () => page!.tools()!.layOut(place),
    ],
  ];
}
