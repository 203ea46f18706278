import { until } from '@vueuse/core';
import { leaveTrace } from '@foundation/http';
import { DEFAULT_FILE } from '@foundation/board';
import { publicClassIpc } from '../../bridge';
import type { CoursewareInUse } from '../../records';
import {
  filterDaviv,
  NEW_PAGE,
  useMulTeachersModule,
  usePictureModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
  type Choice,
} from '../../store';
import type { AvService, BoardService, ImService, LayoutService, StageService } from '../contract';
import type { RoomService } from '../room/room-service';
import { ownName } from '../room-options';
import { isTold, type PageRecords } from './page-records';
import { pictureText } from './texts';

export interface PictureNeighbours {
  room: RoomService;
  quorvoTim: ImService;
  quorvoTrtc: Pick<AvService, 'screen'>;
  layouts: Pick<LayoutService, 'send'>;
  stage: Pick<StageService, 'join' | 'quit' | 'refresh'>;
  board: BoardService;
}

/** Whether nothing newer has been chosen. */
type IsWanted = () => boolean;
/** False: the later ones would show nothing. */
type Step = (choice: Choice, isWanted: IsWanted) => Promise<boolean | void>;

/**
 * The steps from a choice to the viewers' picture. Each may be carried out again. They reject when the server refuses
 * them; what goes unanswered is repeated as long as it is wanted.
 */
export class PictureSteps {
  /** This teacher has agreed to interrupt another one, who doesn't know it yet. */
  isTakingOver = false;
  /** The teacher has agreed to end a colleague's live while that one was live, not before. */
  mayEndLive = false;

  constructor(
    private readonly services: PictureNeighbours,
    private readonly pages: PageRecords,
  ) {}

  async carryOut(choice: Choice, isWanted: IsWanted): Promise<void> {
    const steps: Step[] = [this.comeOnStage, this.claim, this.layOut];
    for (const step of steps) {
      if (!isWanted() || (await step.call(this, choice, isWanted)) === false) break;
    }
  }

  /**
   * Outside a round table only the teacher on stage presents. The host of one may have lost his place since he chose,
   * as when the server notices an earlier break late.
   */
  private async comeOnStage({ kind }: Choice, isWanted: IsWanted): Promise<void> {
    const { stage, quorvoTim } = this.services;
    const room = useRoomModule();
    const live = usePublicClassStore();
    if (kind === 'camera' || (room.isRoundTable && !room.isHost)) return;
    const { beforeClass } = live;
    await stage.join();
    // Whoever has begun the live meanwhile has taken it over with that.
    if (beforeClass && live.inClass) this.isTakingOver = false;
    if (!this.isTakingOver) return;
    if (!isWanted()) {
      // The colleague hasn't heard of it, and goes on.
      if (usePictureModule().wanted?.kind === 'camera') await this.leaveStage();
      return;
    }
    try {
      if (room.streamPushing && !this.mayEndLive) throw new Error('A live has begun meanwhile');
      const notice = { system_type: 0, system_action: 'tickTeacher', beforeClass: true } as const;
      await quorvoTim.sendSysIm({ ...notice, ...ownName() });
    } catch (error) {
      leaveTrace(error);
      // The other teacher could not be told, so he goes on presenting.
      await stage.quit().catch(publicClassIpc.logFailure);
      throw new Error(pictureText('notTaken'));
    }
    this.isTakingOver = false;
    if (!room.isMainTeacher) room.setTeacherInfo({ main_teacher: '', main_user_id: '' });
  }

  /** The server learns who shows a page before anybody sees it. False: it is gone, or a colleague was quicker. */
  private async claim(choice: Choice, isWanted: IsWanted): Promise<boolean> {
    if (choice.kind === 'camera' || choice.kind === 'screen') return true;
    const { board } = this.services;
    const fileId = choice.kind === 'course' ? choice.courseware.fid : DEFAULT_FILE;
    if (choice.kind === 'course') await this.findFile(choice.courseware, isWanted);
    if (!isWanted()) return false;
    const { whiteboards } = board.shown;
    const isNew = choice.page === NEW_PAGE;
    // Somebody may have added or deleted pages meanwhile.
    const index = choice.kind === 'course' ? choice.page : [...whiteboards, NEW_PAGE].indexOf(choice.page);
    if (index < 0) return false;
    if (!(await this.pages.claim({ fileId, index }, isWanted)) || !isWanted()) return false;
    if (isNew) choice.page = board.addPage();
    else board.showPage(fileId, index);
    return true;
  }

  /** The whiteboard may get it a moment later, or never: somebody may close it meanwhile. */
  private async findFile({ file_id, fid }: CoursewareInUse, isWanted: IsWanted): Promise<void> {
    const live = usePublicClassStore();
    const isOpen = () => live.coursewareUsingIds.includes(file_id);
    const isOver = until(() => isOpen() && isWanted()).toBe(false);
    const isThere = await Promise.race([this.services.board.has(fid), isOver.then(() => false)]);
    if (!isThere && isWanted()) throw new Error(filterDaviv(pictureText(isOpen() ? 'noFile' : 'closed')));
  }

  private async layOut({ kind }: Choice, isWanted: IsWanted): Promise<void> {
    useStatusBarModule().shared = kind === 'camera' ? undefined : kind;
    await this.services.layouts.send(isWanted);
    if (isWanted() && kind !== 'screen') this.endShare();
  }

  /** Viewers see something else. A source that is still starting is a newer choice than that, and goes on. */
  endShare(): void {
    const { screen } = this.services.quorvoTrtc;
    if (useStatusBarModule().selectedScreenId !== null && !screen.isStarting) screen.stop();
  }

  /** Loads what viewers see, pages before streams: a stream that is newer than its page is no lost page. */
  async load(): Promise<void> {
    await this.pages.load();
    await this.services.room.refreshOnlineUsers();
  }

  /** False: the server doesn't tell. */
  look(isWanted: IsWanted): Promise<boolean> {
    return isTold(() => this.load(), isWanted);
  }

  /** Before the live nobody stays on stage without showing something. */
  async stepDown(): Promise<void> {
    const { shared, selectedScreenId } = useStatusBarModule();
    const { isStarting } = this.services.quorvoTrtc.screen;
    const isShowing = shared !== undefined || selectedScreenId !== null || isStarting;
    const isNeeded = isShowing || useRoomModule().isRoundTable || usePublicClassStore().inClass;
    if (!isNeeded && useMulTeachersModule().onStage) await this.leaveStage();
  }

  private async leaveStage(): Promise<void> {
    const { stage } = this.services;
    await stage.quit().catch(publicClassIpc.logFailure);
    await stage.refresh();
  }
}
