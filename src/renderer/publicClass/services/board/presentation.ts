import { watchDebounced } from '@vueuse/core';
import { watch } from 'vue';
import type { SharedKind } from '@common/live-picture';
import { DEFAULT_FILE } from '@foundation/board';
import { carryOut, failureText, InStep, untilAnswered } from '@foundation/http';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { isConfirmed } from '@foundation/ui/overlays/confirm';
import { toast } from '@foundation/ui/toast/toast';
import { atMost } from '@common/at-most';
import { publicClassIpc } from '../../bridge';
import { BoardStates } from '../../constants/streams';
import { SETTLED_MS } from '../../constants/times';
import type { CoursewareInUse } from '../../records';
import {
  filterDaviv,
  isOwn,
  ownUserId,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../../store';
import type {
  AvService,
  BoardService,
  ImService,
  LayoutService,
  PresentationService,
  StageService,
} from '../contract';
import type { RoomService } from '../room/room-service';
import { arePagesAbandoned } from './abandoned-pages';
import { isMine, ownPages, type OwnPage } from './own-pages';
import { PageTurns } from './page-turns';
import { isPageSeen } from './seen-page';
import { boardServiceText, takeOverQuestion } from './texts';

const LONGEST_LAYOUT_MS = 10_000;

interface Neighbours {
  room: RoomService;
  quorvoTim: ImService;
  quorvoTrtc: Pick<AvService, 'screen'>;
  layouts: Pick<LayoutService, 'send'>;
  stage: Pick<StageService, 'join' | 'quit' | 'refresh'>;
  board: BoardService;
}

/** What this teacher shows to the viewers beside the camera: a whiteboard, or a page of courseware. */
export class LivePresentation implements PresentationService {
  private readonly lists = new InStep(() => this.load());
  /** Commands about what is shown run one after another: an older one must not undo a newer. */
  private readonly inTurn = atMost(1);
  private readonly page = new InStep(() => this.tellPage());
  private readonly turns: PageTurns;
  private isNew = true;

  constructor(private readonly services: Neighbours) {
    const { quorvoTim, board } = services;
    quorvoTim.on('txIm-enter-room', () => void this.lists.update());
    quorvoTim.on('updateCoursewareList', () => void this.lists.update());
    quorvoTim.on('updateWhiteboard', () => void this.lists.update());
    this.turns = new PageTurns(board);
    watch(
      () => [board.shown.fileId, board.shown.index, useStatusBarModule().boardState],
      () => void this.page.update(),
    );
    const abandoned = new InStep(() => this.endAbandoned());
    watchDebounced(arePagesAbandoned, (isNow) => void (isNow && abandoned.update()), {
      debounce: SETTLED_MS,
    });
  }

  /** Loads what is shown, and by whom. */
  private async load(): Promise<void> {
    const { room } = this.services;
    await Promise.all([room.getCourseware(), room.getUsingWhiteboard()]);
    if (this.isNew) this.goOn();
    this.isNew = false;
    void this.page.update();
  }

  /** What this teacher showed when his last client broke off stands in the picture again, once he is live. */
  private goOn(): void {
    this.inTurn(async () => {
      const bar = useStatusBarModule();
      const kind = (['board', 'course'] as const).find((one) => isMine(one));
      if (!kind || useRoomModule().isRoundTable || bar.shared) return;
      await this.services.stage.refresh();
      if (this.isInterrupting()) {
        await this.release();
        return;
      }
      bar.shared = kind;
      if (bar.uiMode === 'camera') bar.uiMode = kind;
      if (useMulTeachersModule().onStage) await this.layOut();
    }).catch((error) => publicClassIpc.consoleLog(error, 'warn'));
  }

  private async release(): Promise<void> {
    const { room } = this.services;
    await Promise.all([room.deActiveUsingWhiteboard(), room.deActiveCourseware()]);
  }

  /* Begin and end */

  async showWhiteboard(page: number | 'new'): Promise<void> {
    const { room, quorvoTim, board } = this.services;
    let isNew = false;
    const question = page === 'new' ? t('l_currentAddBoard') : takeOverQuestion();
    let index = page === 'new' ? -1 : page;
    const record = async () => {
      isNew = !isMine('board');
      // Somebody may have added a page meanwhile.
      if (index < 0) index = board.shown.whiteboards.length;
      await carryOut<unknown>(
        () => room.updateUsingWhiteboard({ active: 1, active_page: index + 1 }),
        async () => {
          const { activePage, activeUserId } = await room.getUsingWhiteboard();
          return (isOwn(activeUserId) && activePage === index + 1) || undefined;
        },
      );
    };
    const turn = () => (page === 'new' ? board.addPage() : board.showPage(DEFAULT_FILE, index));
    const isShown = await this.show('board', question, record, turn);
    if (!isShown) return;
    publicClassReport({ content: `白板切换至第${index}页` });
    if (isNew) toast.success(t('l_demonstratingDrawBoard'));
    this.tell(quorvoTim.sendStatusSyncMsg('switchBoardIndex', { currentPage: index + 1, switchUser: isNew }));
  }

  async showCourseware(courseware: CoursewareInUse, index: number): Promise<void> {
    const { room, quorvoTim, board } = this.services;
    const { file_id, fid } = courseware;
    let isNew = false;
    const record = async () => {
      isNew = !isMine('course');
      if (!(await board.has(fid))) throw new Error(filterDaviv(boardServiceText('noFile')));
      await carryOut<unknown>(
        () => this.recordCourseware(file_id, index),
        async () => {
          const shown = (await room.getCourseware()).find((entry) => entry.file_id === file_id);
          return (shown && isOwn(shown.active_user_id)) || undefined;
        },
      );
    };
    const turn = () => board.showPage(fid, index);
    const isShown = await this.show('course', takeOverQuestion(), record, turn);
    if (!isShown) return;
    publicClassReport({ content: `课件切换至第${index}页` });
    this.remember(file_id, index);
    if (!isNew) return;
    toast.success(filterDaviv(t('l_demonstratingCourseware')));
    this.tell(quorvoTim.sendStatusSyncMsg('switchToCourse'));
  }

  private tell(sent: Promise<void>): void {
    sent.then(() => this.services.stage.refresh()).catch((error) => publicClassIpc.consoleLog(error, 'warn'));
  }

  /** The server first, then the picture that viewers get. */
  private async show(
    kind: 'board' | 'course',
    question: string,
    record: () => Promise<void>,
    turn: () => void,
  ): Promise<boolean> {
    const isInterrupting = this.isInterrupting();
    if (isInterrupting && !(await isConfirmed({ title: t('inform'), message: question }))) return false;
    const { quorvoTim, quorvoTrtc } = this.services;
    return this.inTurn(async () => {
      const bar = useStatusBarModule();
      let before: { shared: SharedKind | undefined } | undefined;
      const wasMine = isMine(kind);
      const wasSharing = this.isSharing();
      // A turned page needs no new picture, and another mode may have been chosen meanwhile.
      const wasShown = wasMine && bar.shared === kind;
      try {
        await this.comeOnStage(isInterrupting);
        await record();
        // Another teacher of the round table has shown something in the same moment.
        if (useRoomModule().isRoundTable && !isMine(kind)) return false;
        turn();
        if (wasShown) return true;
        // Slow answers: by now this teacher has chosen his screen instead, or the host has ended his link.
        if ((!wasSharing && this.isSharing()) || useMulTeachersModule().noStageInRoundTable) {
          await this.endOwnPages();
          return false;
        }
        before = { shared: bar.shared };
        bar.shared = kind;
        const sharer = useMulTeachersModule().getScreenSharingUser;
        // A share that ends leaves the picture alone once it is this one's.
        quorvoTrtc.screen.stop();
        await this.layOut();
        if (!(await isPageSeen(this.services.room, () => isMine(kind), record))) return false;
        // One stream stands beside the cameras.
        if (sharer && !isOwn(sharer.user_id)) {
          this.tell(quorvoTim.sendStatusSyncMsg('kickSubStream', { timeStamp: Date.now() }));
        }
        return true;
      } catch (error) {
        toast.error(failureText(error));
        if (wasShown) return false;
        if (before && bar.shared === kind) {
          // The share has ended for this page.
          bar.shared = before.shared === 'screen' && !this.isSharing() ? undefined : before.shared;
        }
        // The viewers don't see it, so nobody is told that they do.
        if (!wasMine) await this.endOwnPages();
        await this.stepDown();
        return false;
      }
    });
  }

  private async endOwnPages(): Promise<void> {
    await this.services.room.endOwnPages().catch((error) => publicClassIpc.consoleLog(error, 'warn'));
  }

  private isSharing(): boolean {
    const { state } = this.services.quorvoTrtc.screen.current;
    return state === 'started' || state === 'paused';
  }

  private layOut(): Promise<void> {
    const end = Date.now() + LONGEST_LAYOUT_MS;
    return untilAnswered(
      () => this.services.layouts.send(),
      () => Date.now() < end,
    );
  }

  /** Outside a round table one teacher presents. */
  isInterrupting(): boolean {
    const { isRoundTable, isMainTeacher } = useRoomModule();
    const { onStage, othersOnStage } = useMulTeachersModule();
    return !isRoundTable && !onStage && (othersOnStage || !isMainTeacher);
  }

  async comeOnStage(isInterrupting: boolean): Promise<void> {
    const { stage, quorvoTim } = this.services;
    const { isRoundTable, isMainTeacher, roomInfo, setTeacherInfo } = useRoomModule();
    if (isRoundTable) return;
    await stage.join();
    if (!isInterrupting) return;
    try {
      await quorvoTim.sendSysIm({
        system_type: 0,
        system_action: 'tickTeacher',
        teacherId: ownUserId(),
        teacherName: roomInfo.wx_nickname ?? '',
        teacherImg: roomInfo.wx_avatar ?? '',
        beforeClass: true,
      });
    } catch {
      // The other teacher knows of nothing and goes on.
      await stage.quit().catch((error) => publicClassIpc.consoleLog(error, 'warn'));
      throw new Error(boardServiceText('notTaken'));
    }
    if (!isMainTeacher) setTeacherInfo({ main_teacher: '', main_user_id: '' });
  }

  async stepDown(): Promise<void> {
    const { stage } = this.services;
    const isShowing = this.isSharing() || useStatusBarModule().shared !== undefined;
    const isNeeded = isShowing || useRoomModule().isRoundTable || usePublicClassStore().inClass;
    const isLeaving = !isNeeded && useMulTeachersModule().onStage;
    await (isLeaving ? stage.quit() : stage.refresh()).catch((error) =>
      publicClassIpc.consoleLog(error, 'warn'),
    );
  }

  private async showFaces(): Promise<void> {
    await this.release();
    useStatusBarModule().shared = undefined;
    await this.layOut();
  }

  private async endAbandoned(): Promise<void> {
    await this.load();
    // The host may be showing something of his own by then.
    await this.inTurn(async () => {
      if (arePagesAbandoned()) await this.showFaces();
    });
  }

  end(): Promise<boolean> {
    return this.inTurn(async () => {
      try {
        await this.showFaces();
        return true;
      } catch (error) {
        toast.error(failureText(error));
        return false;
      }
    });
  }

  /* Pages */

  private recordCourseware(file_id: string, index: number): Promise<unknown> {
    return this.services.room.updateCourseware({
      file_id,
      active_page: index + 1,
      active_user_id: ownUserId(),
      active_user_name: useRoomModule().roomInfo.wx_nickname ?? '',
    });
  }

  /** After a restart the teacher goes on from here. */
  private remember(file_id: string, index: number): void {
    const { alive_id = '' } = useRoomModule().roomInfo;
    LocalStore.setData({
      courseUsingConfig: { alive_id, user_id: ownUserId(), file_id, active_page: index + 1 },
    });
  }

  /**
   * The presenter's client tells the server which page is shown, however it came there: pages are turned, and
   * one before it may be deleted by somebody else.
   */
  private tellPage(): Promise<void> {
    const { room, board } = this.services;
    return this.inTurn(async () => {
      // Another client of this teacher goes on.
      if (useStatusBarModule().singleTick) return;
      const { fileId, index } = board.shown;
      const own = ownPages();
      const page = own.find((one) => one.fileId === fileId);
      if (!page) return this.returnTo(own[0]);
      if (page.index === index || !(await this.isStillMine(fileId))) return;
      const { coursewareActive } = usePublicClassStore();
      if (fileId === DEFAULT_FILE) {
        await room.updateUsingWhiteboard({ active: 1, active_page: index + 1 });
      } else if (coursewareActive) {
        this.remember(coursewareActive.file_id, index);
        await this.recordCourseware(coursewareActive.file_id, index);
      }
    });
  }

  /** His last client may have closed before the whiteboard's server heard of the page. */
  private async returnTo(page: OwnPage | undefined): Promise<void> {
    if (!page || useStatusBarModule().boardState !== BoardStates.success) return;
    if (await this.isStillMine(page.fileId)) this.services.board.showPage(page.fileId, page.index);
  }

  /** Another teacher who takes over tells the server before he turns the page. */
  private async isStillMine(fileId: string): Promise<boolean> {
    const { room } = this.services;
    if (fileId === DEFAULT_FILE) return isOwn((await room.getUsingWhiteboard()).activeUserId);
    const files = await room.getCourseware();
    return files.some(({ fid, active_user_id }) => fid === fileId && isOwn(active_user_id));
  }

  turn(by: 1 | -1): void {
    this.turns.turn(by);
  }
}
