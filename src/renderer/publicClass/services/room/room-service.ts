import { wait } from '@common/wait';
import { carryOut } from '@foundation/http';
import { newestAnswer } from '@foundation/utilities/latest-only';
import type { CoursewareInUse, WhiteboardUse } from '../../records';
import { isOwn, ownUserId, useMulTeachersModule, usePublicClassStore } from '../../store';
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

  async getUsingWhiteboard(): Promise<WhiteboardUse> {
    const isNews = askWhiteboard();
    const { active, username, active_page, user_id } = await coursewareCommands.whiteboardUse();
    const use = { active, activeUserName: username, activePage: active_page, activeUserId: user_id };
    if (isNews()) useMulTeachersModule().setUsingWhiteboard(use);
    return use;
  },

  /** These teachers show neither documents nor the whiteboard any more; what others show is left alone. */
  async endPages(isMeant: (userId: string) => boolean): Promise<void> {
    const { coursewareListUsing } = usePublicClassStore();
    const { active, activeUserId } = useMulTeachersModule().usingWhiteboard;
    const files = coursewareListUsing.filter(({ active_user_id: id }) => id && isMeant(id));
    const endFiles = async () => {
      await Promise.all(files.map(({ file_id }) => coursewareCommands.setNoUse(file_id)));
      await look(() => this.getCourseware());
    };
    const endWhiteboard = async () => {
      await coursewareCommands.updateWhiteboardUse({ active: 0, active_page: 0 });
      await look(() => this.getUsingWhiteboard());
    };
    await Promise.all([
      files.length > 0 && endFiles(),
      active === 1 && isMeant(activeUserId) && endWhiteboard(),
    ]);
  },
  endOwnPages(): Promise<void> {
    return this.endPages(isOwn);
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
