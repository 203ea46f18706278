import { watchDebounced } from '@vueuse/core';
import { watch } from 'vue';
import type { TeacherMessages } from '@common/live-messages';
import { DEFAULT_FILE } from '@foundation/board';
import { InStep } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../../bridge';
import { SETTLED_MS } from '../../constants/times';
import type { CoursewareInUse } from '../../records';
import {
  isOwn,
  NEW_PAGE,
  useMulTeachersModule,
  usePictureModule,
  useRoomModule,
  useStatusBarModule,
  type Choice,
} from '../../store';
import type { PresentationEvents, PresentationService, Received, RunService } from '../contract';
import { isPictureAbandoned } from './abandoned';
import { PageRecords } from './page-records';
import { PageTurns } from './page-turns';
import { PictureSteps, type PictureNeighbours } from './picture-steps';
import { StartDoubt } from './start-doubt';

/** A colleague's late order may end the record of a page whose picture came after it. */
const MOST_TRIES = 5;

interface Neighbours extends PictureNeighbours {
  readonly run: Pick<RunService, 'isOut'>;
}

function seenNow() {
  const { seen, page, isMine } = usePictureModule();
  return { seen, page, isMine };
}
type Seen = ReturnType<typeof seenNow>;

/** By the server's records. Elsewhere than at a round table nobody else takes the picture without a word. */
function isSeen({ kind }: Choice): boolean {
  const { seen, page, isMine } = usePictureModule();
  if (useRoomModule().isRoundTable) return kind === 'camera' ? !seen : isMine && seen?.kind === kind;
  return kind === 'camera' || kind === 'screen' || (page?.kind === kind && isOwn(page.userId));
}

/**
 * The one place that decides what viewers get. A press changes what is wanted, and one run carries out the latest
 * choice: what was overtaken is left where it is. After a refusal, or a colleague's newer choice, the server's records
 * decide.
 */
export class LivePresentation extends TinyEventEmitter<PresentationEvents> implements PresentationService {
  private readonly lists = new InStep(() => this.load());
  private readonly records = new InStep(() => this.steps.load());
  private readonly pages: PageRecords;
  private readonly turns: PageTurns;
  private readonly steps: PictureSteps;
  private readonly start: StartDoubt;
  private running: Promise<void> | undefined;
  private isNew = true;

  constructor(private readonly services: Neighbours) {
    super();
    const { quorvoTim, board } = services;
    this.pages = new PageRecords(services);
    this.turns = new PageTurns(board, (by) => this.emit('lastPage', by));
    this.steps = new PictureSteps(services, this.pages);
    this.start = new StartDoubt(quorvoTim);
    for (const kind of ['txIm-enter-room', 'updateCoursewareList', 'updateWhiteboard'] as const) {
      quorvoTim.on(kind, () => void this.lists.update());
    }
    quorvoTim.on('kickSubStream', (request) => void this.giveWay(request));
    services.quorvoTrtc.screen.on('cancelled', () => this.endUnseenShare());
    const picture = usePictureModule();
    const whatIsSeen = () => picture.seen && `${picture.seen.kind} ${picture.seen.userId}`;
    watch([whatIsSeen, () => useRoomModule().isRoundTable], ([, isRoundTable]) => {
      const isKnown = useMulTeachersModule().isReadyOnlineList;
      if (isRoundTable && isKnown && !picture.wanted) this.follow();
    });
    watchDebounced(isPictureAbandoned, (isNow) => void (isNow && this.endAbandoned()), {
      debounce: SETTLED_MS,
    });
  }

  /* Presses */

  async showWhiteboard(page: number | 'new'): Promise<void> {
    const { board, quorvoTim, quorvoTrtc } = this.services;
    publicClassReport({ content: `白板切换至第${page}页` });
    const { whiteboards } = board.shown;
    const id = page === 'new' ? NEW_PAGE : whiteboards[page];
    if (id === undefined) return;
    quorvoTrtc.screen.callOff();
    if (!this.presents(DEFAULT_FILE)) return this.choose({ kind: 'board', page: id });
    // A turned page needs no new picture.
    if (page === 'new') board.addPage();
    else board.showPage(DEFAULT_FILE, page);
    const currentPage = (page === 'new' ? whiteboards.length : page) + 1;
    this.tell(quorvoTim.sendStatusSyncMsg('switchBoardIndex', { currentPage, switchUser: false }));
  }

  async showCourseware(courseware: CoursewareInUse, page: number): Promise<void> {
    publicClassReport({ content: `课件切换至第${page}页` });
    this.services.quorvoTrtc.screen.callOff();
    if (this.presents(courseware.fid)) this.services.board.showPage(courseware.fid, page);
    else await this.choose({ kind: 'course', courseware, page });
  }

  showScreen(): Promise<void> {
    return this.choose({ kind: 'screen' });
  }

  showCamera(): Promise<void> {
    this.services.quorvoTrtc.screen.callOff();
    return this.choose({ kind: 'camera' });
  }

  end(): Promise<void> {
    return this.choose({ kind: 'camera', isQuiet: true });
  }

  async endAbandoned(): Promise<void> {
    await this.records.update();
    if (isPictureAbandoned()) await this.end();
  }

  turn(by: 1 | -1): void {
    this.turns.turn(by);
  }

  beginLive(): void {
    this.pages.beginLive();
  }

  isInterrupting(): boolean {
    const { onStage, otherPresenter } = useMulTeachersModule();
    return !this.steps.isTakingOver && !onStage && otherPresenter !== undefined;
  }

  private presents(fileId: string): boolean {
    const { wanted, isMine, seen, page } = usePictureModule();
    // What the server has said of the picture may be older than the latest choice.
    const isLaidOut = page?.kind === useStatusBarModule().shared;
    return !wanted && isMine && isLaidOut && seen?.kind === page?.kind && page?.fileId === fileId;
  }

  private choose(choice: Choice): Promise<void> {
    if (choice.kind !== 'camera' && this.isInterrupting()) {
      Object.assign(this.steps, { isTakingOver: true, mayEndLive: useRoomModule().streamPushing });
    }
    usePictureModule().wanted = choice;
    return (this.running ??= this.run());
  }

  /** A guest off the stage of a round table presents nothing; nor does a client that another one has replaced. */
  private get isOut(): boolean {
    const isGuestOff = useMulTeachersModule().noStageInRoundTable && !useRoomModule().isHost;
    return isGuestOff || this.services.run.isOut;
  }

  private async run(): Promise<void> {
    const picture = usePictureModule();
    let before = seenNow();
    let tries = 0;
    while (picture.wanted) {
      const choice = picture.wanted;
      const isWanted = () => picture.wanted === choice && !this.isOut;
      let failure: { error: unknown } | undefined;
      try {
        await this.steps.carryOut(choice, isWanted);
      } catch (error) {
        failure = { error };
      }
      const isKnown = isWanted() && (await this.steps.look(isWanted));
      if (picture.wanted !== choice) continue;
      const isUnclaimed = !failure && choice.kind !== 'camera' && picture.seen?.userId === '';
      if (isUnclaimed && isWanted() && (tries += 1) < MOST_TRIES) continue;

      picture.wanted = undefined;
      this.steps.isTakingOver = false;
      if (failure || this.isOut || (isKnown && !isSeen(choice))) {
        if (failure) this.obey();
        else this.follow();
        const { page } = picture;
        if (failure) this.emit('refused', choice, failure.error);
        else if (page && !isOwn(page.userId) && !this.isOut && !useRoomModule().isRoundTable)
          this.emit('overtaken', page);
      } else this.finish(choice, before);
      if (!isKnown && !this.isOut) void this.records.update();
      // The stage may be held by another client of this teacher.
      if (!picture.wanted && !this.isOut) await this.steps.stepDown();
      before = seenNow();
      tries = 0;
    }
    this.running = undefined;
  }

  private finish(choice: Choice, before: Seen): void {
    void this.pages.release(before.page);
    const isNews =
      choice.kind === 'camera'
        ? before.seen !== undefined
        : !before.isMine || before.seen?.kind !== choice.kind;
    this.tellOthers(choice, before, isNews);
    this.emit('shown', choice, isNews);
  }

  /** By the server's record, or by the own capture, whatever viewers see. */
  private get isShowing(): boolean {
    return isOwn(usePictureModule().page?.userId ?? '') || useStatusBarModule().selectedScreenId !== null;
  }

  /** Viewers see something else than this teacher shows. */
  private follow(): void {
    const { isRoundTable, isHost } = useRoomModule();
    const isGuest = isRoundTable && !isHost && !this.isOut;
    if (isGuest && this.isShowing && !usePictureModule().seen) void this.outliveStart();
    else this.obey();
  }

  /** What a guest has shown just before the start stays, unless somebody shows something else by then. */
  private async outliveStart(): Promise<void> {
    const { layouts, stage } = this.services;
    const picture = usePictureModule();
    const isOpen = () => this.isShowing && !picture.wanted && !picture.seen && !this.isOut;
    if ((await this.start.hasTaken()) && isOpen()) {
      await layouts.send(isOpen).catch(publicClassIpc.logFailure);
      await stage.refresh();
    }
    if (!picture.wanted) this.obey();
  }

  /** Ends this teacher's presentation unless viewers see it. */
  private obey(): void {
    const { seen, isMine } = usePictureModule();
    useStatusBarModule().shared = isMine || useRoomModule().isRoundTable ? seen?.kind : undefined;
    if (!isMine || seen?.kind !== 'screen') this.steps.endShare();
    void this.pages.release();
  }

  /** A share that went on only until its next source was chosen. */
  private endUnseenShare(): void {
    const { wanted, seen, isMine } = usePictureModule();
    if (wanted) return;
    if (!isMine || seen?.kind !== 'screen') this.steps.endShare();
    void this.steps.stepDown();
  }

  /* Other teachers */

  private tell(sent: Promise<void>): void {
    sent.then(() => this.services.stage.refresh()).catch(publicClassIpc.logFailure);
  }

  private tellOthers(choice: Choice, before: Seen, isNews: boolean): void {
    const { quorvoTim } = this.services;
    const { isRoundTable } = useRoomModule();
    const replacesShare = isRoundTable && before.seen?.kind === 'screen' && !before.isMine;
    if (replacesShare) {
      this.tell(quorvoTim.sendStatusSyncMsg('kickSubStream', { timeStamp: Date.now(), isReplaced: true }));
    }
    if (choice.kind === 'board') {
      const currentPage = (usePictureModule().page?.index ?? 0) + 1;
      this.tell(quorvoTim.sendStatusSyncMsg('switchBoardIndex', { currentPage, switchUser: isNews }));
    } else if (choice.kind === 'screen') this.tell(quorvoTim.sendStatusSyncMsg('tipsScreenCapture'));
    else if (!isNews) return;
    else if (choice.kind === 'course') this.tell(quorvoTim.sendStatusSyncMsg('switchToCourse'));
    else if (isRoundTable && !choice.isQuiet) this.tell(quorvoTim.sendStatusSyncMsg('switchToCamera'));
  }

  /** Other kinds of clients ask before they share, and wait for the answer. */
  private async giveWay(request: Received<TeacherMessages['kickSubStream']>): Promise<void> {
    const { timeStamp, isReplaced, teacherId } = request;
    const isSharing = () => useStatusBarModule().selectedScreenId !== null;
    if (!useRoomModule().isRoundTable || isOwn(teacherId) || !isSharing()) return;
    // Of two who began at once the one goes on whom viewers see.
    if (isReplaced) await this.services.stage.refresh();
    else this.services.quorvoTrtc.screen.stop();
    if (!isSharing())
      this.tell(this.services.quorvoTim.sendStatusSyncMsg('kickSubStreamDone', { timeStamp }));
  }

  /* The previous presentation */

  private async load(): Promise<void> {
    await this.pages.load();
    if (!this.isNew) return;
    this.isNew = false;
    void this.goOn()
      .catch(publicClassIpc.logFailure)
      .then(() => this.pages.followAbandoned());
  }

  /** Restores the presentation of this teacher's last client after it broke off, once he is live. */
  private async goOn(): Promise<void> {
    const picture = usePictureModule();
    const bar = useStatusBarModule();
    const { page } = picture;
    if (useRoomModule().isRoundTable || !page || !isOwn(page.userId)) return;
    await this.services.stage.refresh();
    if (picture.wanted || bar.shared) return;
    if (this.isInterrupting()) return this.pages.release();
    bar.shared = page.kind;
    if (bar.uiMode === 'camera') bar.uiMode = page.kind;
    if (useMulTeachersModule().onStage) await this.services.layouts.send();
  }
}
