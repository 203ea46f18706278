/*
 * Puts the state of a live into flat records of words, once from the server's studio and once from
 * what a client holds, so that the two can be compared field by field. Teachers and viewers have a
 * pair of functions each, and both halves of a pair have to name and word their fields alike. Some
 * fields carry complaints instead of state: the client's half works them out against the studio,
 * and the server's half keeps them empty, so that any text there is a difference.
 */
import { DEFAULT_FILE } from '@foundation/board';
import { isQuestion } from '../interaction/chat/chat-row';
import type { ChatRecord, LiveSignIn, Slides } from '../../../../platform/local-cloud/world/studio-model';
import type { Live } from '../../../../platform/local-cloud/world/model';
import type { Studio } from '../../../../platform/local-cloud/world/studio-model';
import type { TeacherPage } from './teacher-page';
import type { ViewerPage } from './viewer-page';

/** How many of the newest messages everybody must have. */
const COMPARED_MESSAGES = 15;

/**
 * A field that one side lacks is printed as "undefined" and so differs from one that is set on the
 * other side.
 */
interface StageRow {
  user_id?: string;
  user_type: unknown;
  on_stage: unknown;
  camera_on?: unknown;
  mic_on?: unknown;
  connect_state?: unknown;
  sort: number;
}

/** State that all clients must share, in words. */
export type Picture = Record<string, unknown>;

/**
 * The rows stay in the order of the list, so two clients with the same people in another order
 * differ.
 */
const onStage = (rows: readonly StageRow[]) =>
  rows.map(
    ({ user_id, user_type, on_stage, sort, camera_on, mic_on, connect_state }) =>
      `${user_id} ${user_type} stage ${on_stage} ${sort} camera ${camera_on} mic ${mic_on} link ${connect_state}`,
  );

/**
 * Without a document the page belongs to the whiteboards, which go by the default file.
 */
const pageOf = (slides: Slides | undefined, board: Studio['board']) =>
  slides ? `${slides.fid} ${slides.active_page}` : `${DEFAULT_FILE} ${board.active_page}`;
/**
 * A page that nobody presents counts as nothing, so a page number left over on one side makes no
 * difference.
 */
const shown = (page: unknown, by: unknown) => (by ? `${page} by ${by}` : '');
/**
 * Creation is in milliseconds and the length in seconds: 60 seconds from 1,000 run up to 61,000,
 * and at exactly that moment the sign-in is over.
 */
const isRunning = (one: LiveSignIn, now: number) => !one.ended && one.created_at + one.seconds * 1000 > now;

/** Who comes back in the middle of the own live starts it again. */
function wrongRole(isLive: boolean, hasStarted: boolean, isOnAir: boolean): string {
  // The two errors are not judged alike. Being live without being on air is wrong in any case;
  // being on air without being live counts only if the client has also noted that the live has
  // started.
  if (isLive && !isOnAir) return 'believes to be live';
  return hasStarted && isOnAir && !isLive ? 'doesn’t know that the live runs' : '';
}

/** The host of a round table is on stage, and no question outlives its time. */
const waitsAtTable = ({ room, teachers }: TeacherPage['stores']) => [
  ...(room.isRoundTable && room.isHost && !teachers.onStage ? ['the host, for his place'] : []),
  ...teachers.applyUsers.map(({ nickName }) => nickName),
  ...(teachers.invitation ? ['the host, for an answer'] : []),
];

/** A single presenter has laid out the viewers' picture. */
function otherLayout({ live, room, bar }: TeacherPage['stores'], { template }: Studio): string {
  // Only a client that is live itself has a layout to compare, and at a round table none is
  // compared.
  if (room.isRoundTable || !live.inClass) return '';
  const { appendStream, appendStreamId, cameraX, cameraY, cameraWidth } = bar.getUpdateTemplateParam;
  // A missing stream id becomes an empty string on both sides, so that a layout without an
  // appended stream compares as equal.
  const own = [appendStream, appendStreamId || '', cameraX, cameraY, cameraWidth].join(' ');
  const { append_stream, append_stream_id = '', camera_x, camera_y, camera_width } = template;
  const stored = [append_stream, append_stream_id, camera_x, camera_y, camera_width].join(' ');
  return own === stored ? '' : `${own}, the viewers see ${stored}`;
}

/** The live as the server keeps it, in the words of one teacher. */
export function pictureForTeacher(
  live: Live & { studio: Studio },
  list: StageRow[],
  userId: string,
  now: number,
) {
  const { push, stage, slides, board, muted, switches, connections, sign_ins, connect_switch } = live.studio;
  /** A colleague who has left the stage shows nothing for now. */
  const shows = (id: string) => id === userId || id in stage;
  // Slides without a presenter are skipped, and so are those of a colleague off stage; the first
  // that remains is the course.
  const page = slides.find(({ active_user_id: id }) => id && shows(id));
  // State 1 with type 1 is an application, and everything else is a connection under way. With a
  // in state 1 and b in state 2, both of type 1, waits(true) gives "a 1" and waits(false) gives "b
  // 2".
  const waits = (isWanted: boolean) =>
    Object.entries(connections)
      .filter(([, { state, type }]) => (state === 1 && type === 1) === isWanted)
      .map(([id, { state }]) => `${id} ${state}`);
  // For ownPage the presenter of a document goes before the user of the whiteboard: while a
  // colleague presents a document, the whiteboard's user has no page of his own here.
  return {
    hasEnded: live.state === 2,
    onAir: push.state ? push.user_id : '',
    presents: '',
    layout: '',
    waits: [],
    stage: onStage(list),
    own: stage[userId] ? `${stage[userId].camera_on} ${stage[userId].mic_on}` : '',
    documents: slides.map(({ file_id }) => file_id),
    course: page ? shown(`${page.file_id} ${page.active_page}`, page.active_user_id) : '',
    board: board.active && shows(board.user_id) ? shown(board.active_page, board.user_id) : '',
    ownPage: (page?.active_user_id ?? board.user_id) === userId ? pageOf(page, board) : '',
    muted: [...muted].sort(),
    switches: Object.values(switches).map(Number),
    applicants: waits(true),
    connecting: waits(false),
    takesApplications: connect_switch === 1,
    signIn: sign_ins.find((one) => isRunning(one, now))?.sign_id ?? '',
    talk: [],
  } satisfies Picture;
}

/** The same as this teacher's client holds it. */
export function pictureOfTeacher(
  { services, stores, tools }: TeacherPage,
  userId: string,
  { studio }: { studio: Studio },
) {
  const { live, room, bar, teachers, students, muted, interaction } = stores;
  const { roomInfo } = room;
  const page = live.coursewareActive;
  const use = teachers.getActiveUsingWhiteboard;
  const isOwn = live.useCourseIsMe || teachers.useBoardIsMe;
  const isOnStage = teachers.getOnStageUserIds.includes(userId);
  // Rows that still have a state are left out, since the server need not have them and they would
  // count as surplus. Without tools there are no rows at all, and every recent message is reported
  // as lacking.
  const said = tools()?.chat.rows.filter(({ state }) => !state) ?? [];
  // The board counts its pages from zero and the server from one, hence the added 1 in ownPage.
  // Applicants get a fixed 1 because the server's half prints their state, which is 1 for each of
  // them.
  return {
    hasEnded: room.roomEnd,
    onAir: room.streamPushing ? roomInfo.main_user_id : '',
    presents: wrongRole(live.inClass, room.theirLive, studio.push.user_id === userId),
    layout: otherLayout(stores, studio),
    waits: waitsAtTable(stores),
    stage: onStage(teachers.onlineUsers),
    own: isOnStage ? `${Number(bar.iscameraOn)} ${Number(bar.micOn)}` : '',
    documents: live.coursewareUsingIds,
    course: page ? shown(`${page.file_id} ${page.active_page}`, page.active_user_id) : '',
    board: shown(use.activePage, use.activeUserId),
    ownPage: isOwn ? `${services.board.shown.fileId} ${services.board.shown.index + 1}` : '',
    muted: Object.keys(muted.forbidId).sort(),
    switches: [roomInfo.show_on_wall, roomInfo.can_record, roomInfo.forbid_talk].map(Number),
    applicants: students.applyList.map(({ user_id }) => `${user_id} 1`),
    connecting: [...students.onStageList, ...students.countdownList].map(
      ({ user_id, connect_state }) => `${user_id} ${connect_state}`,
    ),
    takesApplications: room.openStuMeeting,
    signIn: interaction.signCutDown > 0 ? interaction.signId : '',
    talk: talkOf(
      studio,
      said.map((row) => ({ ...row, isQuestion: isQuestion(row) })),
    ),
  } satisfies ReturnType<typeof pictureForTeacher> | Picture;
}

/**
 * A viewer is silenced by the switch for everybody or by his own entry among the muted. Of a
 * sign-in only its presence is compared, not which one it is.
 */
export function pictureForViewer(
  live: Live & { studio: Studio },
  list: StageRow[],
  userId: string,
  now: number,
) {
  const { push, template, muted, switches, connections, sign_ins, connect_switch } = live.studio;
  return {
    hasEnded: live.state === 2,
    onAir: push.state === 1,
    template,
    stage: onStage(list),
    silenced: Boolean(switches.forbid_talk) || muted.includes(userId),
    takesApplications: connect_switch === 1,
    connection: connections[userId]?.state ?? 0,
    signIn: sign_ins.some((one) => isRunning(one, now)),
    talk: [],
  } satisfies Picture;
}

/**
 * Until the first state has arrived most fields are undefined and differ from the server's, so a
 * viewer who never gets one is noticed. A missing connection counts as 0, as it does on the
 * server's side.
 */
export function pictureOfViewer({ live, talk }: ViewerPage, { studio }: { studio: Studio }) {
  const state = live.state.value;
  return {
    hasEnded: state?.state === 2,
    onAir: state?.on_air,
    template: state?.template,
    stage: onStage(state?.stage ?? []),
    silenced: state?.silenced,
    takesApplications: state?.takes_applications,
    connection: state?.connection?.state ?? 0,
    signIn: Boolean(state?.sign_in),
    talk: talkOf(studio, talk()?.lines.value.filter(({ state: sending }) => !sending) ?? []),
  } satisfies Picture;
}

/**
 * What the chat rows of a teacher and the lines of a viewer have in common, as far as the
 * comparison needs it.
 */
interface TalkRow {
  id: string;
  text?: string;
  isQuestion: boolean;
}

/** Messages that somebody lacks, has alone, or takes for something else. */
function talkOf({ chat }: Studio, rows: readonly TalkRow[]): string[] {
  // A hidden message counts as gone: a client that still has it among its latest rows has it
  // alone.
  const kept = chat.filter(({ is_show }) => is_show);
  const newest = kept.slice(-COMPARED_MESSAGES);
  const lacking = newest.filter(({ comment_id }) => !rows.some(({ id }) => id === comment_id));
  // Each side's newest are looked up in the whole of the other, so a gap doesn't shift the windows
  // against each other. Of 20 kept messages a client lacks the 18th: its last 15 rows begin with
  // the 5th, which is not among the newest 15 but is kept, so only the 18th is reported.
  const surplus = rows
    .slice(-COMPARED_MESSAGES)
    .filter(({ id }) => !kept.some(({ comment_id }) => comment_id === id));
  // The comparison with 0 binds first: a message is taken for something else if its type is above
  // 0 and the row is no question, or the reverse.
  const isOther = ({ comment_id, type }: ChatRecord) =>
    rows.some(({ id, isQuestion }) => id === comment_id && isQuestion !== type > 0);
  return [
    ...newest
      .filter(isOther)
      .map(({ org_msg_content, type }) => `doesn’t know ${org_msg_content} as ${type}`),
    ...lacking.map(({ org_msg_content }) => `lacks ${org_msg_content}`),
    ...surplus.map(({ text }) => `alone has ${text}`),
  ];
}
