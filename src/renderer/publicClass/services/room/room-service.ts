import { wait } from '@common/wait';
import { carryOut } from '@foundation/http';
import { newestAnswer } from '@foundation/utilities/latest-only';
import type { CoursewareInUse, WhiteboardUse } from '../../records';
import { isOwn, ownUserId, useMulTeachersModule, usePublicClassStore, useRoomModule } from '../../store';
import { coursewareCommands, liveCommands, thumbnailsOf } from '../api';

const ARRIVAL_WAIT_MS = 1000;

/** The requests that announce this client. */
let arrival: Promise<unknown> = Promise.resolve();
const arrive = (command: Promise<unknown>) => {
  arrival = Promise.allSettled([arrival, command]);
  return command;
};

/** For `carryOut`: the list tells who has come onto the stage, or left it. */
const findOnStage = (userId: string, isThere: boolean) => async () => {
  await roomService.refreshOnlineUsers();
  return useMulTeachersModule().getOnStageUserIds.includes(userId) === isThere || undefined;
};

/** After a command: it is carried out, and one look that fails doesn't make a failure of it. */
const look = <Answer>(load: () => Promise<Answer>) => load().catch(() => load());

const askTeachers = newestAnswer();
const askCourseware = newestAnswer();
const askWhiteboard = newestAnswer();

/**
 * Requests about what the room shares: who is here and on stage, documents, the whiteboard. Each change loads it anew,
 * so that the store holds what the server holds. All other commands are called from `services/api`.
 */
export const roomService = {
  enterRoom: () => arrive(liveCommands.enterRoom()),
  setCurrentTeacher: () => arrive(liveCommands.setCurrentTeacher()),
  /** The last word: an arrival that came after it would keep this client listed, and shut out the next one. */
  async leaveRoom(): Promise<void> {
    await Promise.race([arrival, wait(ARRIVAL_WAIT_MS)]);
    await liveCommands.leaveRoom();
  },

  async getCourseware(): Promise<CoursewareInUse[]> {
    const isNews = askCourseware();
    const files = await coursewareCommands.list();
    const list = files.map((entry) => ({ ...entry, imgList: thumbnailsOf(entry) }));
    if (isNews()) usePublicClassStore().syncUsingCourseware(list);
    return list;
  },
  async addCourseware(record: Parameters<typeof coursewareCommands.create>[0]) {
    await coursewareCommands.create(record);
    return look(() => this.getCourseware());
  },
  async deselectCourseware({ file_id }: Pick<CoursewareInUse, 'file_id'>) {
    await coursewareCommands.remove(file_id);
    return look(() => this.getCourseware());
  },
  /** Nobody shows the document any more. Outside a round table only its presenter ends that. */
  async deActiveCourseware(): Promise<void> {
    const { coursewareActive, useCourseIsMe } = usePublicClassStore();
    if (!coursewareActive || !(useRoomModule().isRoundTable || useCourseIsMe)) return;
    await coursewareCommands.setNoUse(coursewareActive.file_id);
    await look(() => this.getCourseware());
  },

  async getUsingWhiteboard(): Promise<WhiteboardUse> {
    const isNews = askWhiteboard();
    const { active, username, active_page, user_id } = await coursewareCommands.whiteboardUse();
    const use = { active, activeUserName: username, activePage: active_page, activeUserId: user_id };
    if (isNews()) useMulTeachersModule().setUsingWhiteboard(use);
    return use;
  },
  async endUsingWhiteboard(): Promise<void> {
    await coursewareCommands.updateWhiteboardUse({ active: 0, active_page: 0 });
    await look(() => this.getUsingWhiteboard());
  },
  async deActiveUsingWhiteboard(): Promise<void> {
    const { whiteboardActive, useBoardIsMe } = useMulTeachersModule();
    if (!whiteboardActive || !(useRoomModule().isRoundTable || useBoardIsMe)) return;
    await this.endUsingWhiteboard();
  },

  /** For the next presenter: a late request of the teacher who has left would end the new presentation. */
  async endOthersWhiteboard(): Promise<void> {
    const { active, activeUserId } = await this.getUsingWhiteboard();
    const isOthers = active === 1 && !isOwn(activeUserId);
    if (isOthers) await this.endUsingWhiteboard();
  },

  /** Ends what this teacher shows, and leaves alone what others show. */
  async endOwnPages(): Promise<void> {
    await Promise.all([
      useMulTeachersModule().useBoardIsMe && this.deActiveUsingWhiteboard(),
      usePublicClassStore().useCourseIsMe && this.deActiveCourseware(),
    ]);
  },

  /** Loads the members who are in the room and on stage. */
  async refreshOnlineUsers(): Promise<void> {
    const isNews = askTeachers();
    const list = await liveCommands.getOnlineTeacherList();
    if (!isNews()) return;
    const teachers = useMulTeachersModule();
    teachers.isReadyOnlineList = true;
    teachers.setOnlineUsers(list);
  },
  /** Rejects only when this teacher is not on stage. */
  async userJoinLive(cameraOn: boolean, micOn: boolean): Promise<void> {
    const join = async () => {
      await liveCommands.joinLive(cameraOn, micOn);
      await look(() => this.refreshOnlineUsers());
    };
    await carryOut<unknown>(join, findOnStage(ownUserId(), true));
  },
  /** Rejects only when that teacher or student is still on stage. */
  async quitLive(userId: string): Promise<void> {
    await carryOut<unknown>(() => liveCommands.quitLive(userId), findOnStage(userId, false));
  },
};

export type RoomService = typeof roomService;
