import { SwitchStatus } from '@classroom/constants/screen-share';
import { TimerStates, ToolKindConstants, ToolStates } from '@common/class-tools';
import type { UserListAnswer } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { LessonStates, PODIUM_PLACES } from '@foundation/constants/lessons';
import { timeText } from '../../../../platform/local-cloud/world/clock';
import type { Lesson } from '../../../../platform/local-cloud/world/model';
import type { Room } from '../../../../platform/local-cloud/world/room-model';
import type { MemberPage } from './member-page';
import type { ToolPictures } from './tools';

/** The state that must be the same for everybody. */
export interface Picture extends Partial<ToolPictures> {
  lesson: number;
  places: number;
  /** The teaching side knows the planned end. */
  end?: string;
  /** The teaching side again. */
  isCarouselOn?: boolean;
  areVideosHidden: boolean;
  isTalkOff: boolean;
  present: string[];
  podium: string[];
  board: string[];
  rights: Record<string, string>;
  rewards: Record<string, number>;
  /** Own devices that the room gets. */
  sent?: string;
  /** Own devices that went on though nobody wanted it. */
  selfOpened: string[];
}

/** What a client's devices send. */
export interface Sent {
  camera: boolean;
  microphone: boolean;
  /** Percent. */
  volume: number;
}

const devicesText = (hasCamera: unknown, hasMicrophone: unknown) =>
  [hasCamera && 'camera', hasMicrophone && 'microphone'].filter(Boolean).join(' ');

function storedDevices({ on_platform: isUp, is_forbid_camera, is_forbid_microphone }: MemberRecord) {
  return devicesText(isUp && !is_forbid_camera, isUp && !is_forbid_microphone);
}

const isStudentId = (userId: string) => userId.startsWith('lu');

const SEEN_BY_ALL = ['is_forbid_board', 'is_forbid_words'] as const;
/** Nobody sees or hears whoever is off the podium. */
const SEEN_ON_PODIUM = ['is_forbid_camera', 'is_forbid_microphone'] as const;

function picturePeople(members: MemberRecord[], podium: readonly string[], board: readonly string[]) {
  const present = members
    .filter(({ is_online, role }) => is_online && role !== 0)
    .sort((one, other) => (one.user_id < other.user_id ? -1 : 1));
  const ids = present.map(({ user_id }) => user_id);
  const rightsOf = (one: MemberRecord) =>
    [...SEEN_BY_ALL, ...(podium.includes(one.user_id) ? SEEN_ON_PODIUM : [])].filter((right) => one[right]);
  return {
    present: ids,
    podium: ids.filter((id) => podium.includes(id)),
    board: ids.filter((id) => board.includes(id)),
    rights: Object.fromEntries(present.map((one) => [one.user_id, rightsOf(one).join(' ')])),
    rewards: Object.fromEntries(present.map((one) => [one.user_id, one.reward])),
  };
}

/** A student who has signed in sees no more of it. */
function storedSignIn({ tools, signIns }: Room, userId: string): unknown {
  const tool = tools.find(
    ({ tools_type, state }) => tools_type === ToolKindConstants.ATTENDANCE && state === ToolStates.IN_USE,
  );
  const record = signIns.find(({ unique_key }) => unique_key === tool?.unique_key);
  if (!record) return false;
  const { unique_key: key, signed } = record;
  if (isStudentId(userId)) return !signed.includes(userId) && key;
  return `${key}, ${signed.length} have signed in`;
}

/** In a pause every race is over. Until it begins only its opener has the window. */
function storedRace({ tools }: Room): unknown {
  const race = tools.find(({ tools_type }) => tools_type === ToolKindConstants.RESPONDER);
  return race && race.state > 1 ? `won by ${race.winner?.lesson_user_id ?? 'nobody'}` : false;
}

function storedShare({ multiShare: share }: Room): unknown {
  if (!Number(share.is_multi_share)) return false;
  const status = SwitchStatus[Number(share.current_switch_status)];
  return `${share.controller_id} watches ${share.puppet_id}: ${status}`;
}

function storedTools(room: Room, userId: string): ToolPictures {
  const { timer, question, tools } = room;
  const isOpen = (kind: number) => tools.some((tool) => tool.tools_type === kind && tool.state > 0);
  return {
    timer:
      Boolean(timer && (timer.state > 0 || timer.remainder > 0)) &&
      (timer!.state === TimerStates.PAUSED ? 'paused' : 'open'),
    question: Boolean(question && !question.is_finished) && question!.question_id,
    'rank list': isOpen(ToolKindConstants.RANK_LIST),
    'random select': isOpen(ToolKindConstants.RANDOM_SELECT),
    'sign-in': storedSignIn(room, userId),
    responder: storedRace(room),
    share: storedShare(room),
  };
}

/** The class as the server keeps it for one member. */
export const storedPicture = (lesson: Lesson, list: UserListAnswer, userId: string): Picture => ({
  lesson: lesson.state,
  places: PODIUM_PLACES[lesson.platform_user],
  end: timeText(lesson.stop_at),
  isCarouselOn: Boolean(lesson.room!.carousel?.is_start),
  areVideosHidden: Boolean(lesson.room!.is_hidden_video),
  isTalkOff: Boolean(lesson.room!.global_forbid_words),
  ...storedTools(lesson.room!, userId),
  sent: storedDevices(list.user_data[userId]!),
  selfOpened: [],
  ...picturePeople(Object.values(list.user_data), list.platform_user_ids, Object.values(list.board_user_ids)),
});

/** The class as one member has it. */
export function seenPicture({ stores, services, tools, selfOpened }: MemberPage, sent: Sent): Picture {
  const { root, self, users, room, tools: toolStore } = stores;
  return {
    // Clients count the last half hour before a class apart.
    lesson: root.interactiveStage ? LessonStates.BEFORE_CLASS : Number(root.lessonState),
    places: root.platformNum,
    end: self.selfIsStaff ? services.lesson.getLessonData('stopTime').stopTime : undefined,
    isCarouselOn: self.selfIsStaff ? room.carousel.isOpenCarousel : undefined,
    areVideosHidden: toolStore.hideVideoArea,
    isTalkOff: room.globalForbidWords,
    ...tools()?.running.value,
    // Before the class the devices are only tried out.
    sent: root.inClass ? devicesText(sent.camera, sent.microphone && sent.volume) : undefined,
    selfOpened,
    ...picturePeople(
      Object.values(users.users) as MemberRecord[],
      room.onPlatformUserIdList,
      room.boardUserIdObj.list,
    ),
  };
}
