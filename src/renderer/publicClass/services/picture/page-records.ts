import { watchDebounced } from '@vueuse/core';
import { watch } from 'vue';
import { DEFAULT_FILE } from '@foundation/board';
import { InStep, untilAnswered } from '@foundation/http';
import { LocalStore } from '@foundation/settings';
import { atMost } from '@common/at-most';
import { publicClassIpc } from '../../bridge';
import { BoardStates } from '../../constants/streams';
import { SETTLED_MS } from '../../constants/times';
import {
  isOwn,
  ownUserId,
  useMulTeachersModule,
  usePictureModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
  type PresentedPage,
} from '../../store';
import { coursewareCommands, shopCommands } from '../api';
import type { BoardService, ImService, RunService } from '../contract';
import type { RoomService } from '../room/room-service';

interface Neighbours {
  room: RoomService;
  board: BoardService;
  quorvoTim: Pick<ImService, 'sendSysIm'>;
  readonly run: Pick<RunService, 'isOut'>;
}

type Place = Pick<PresentedPage, 'fileId' | 'index'>;

const isSame = (one: PresentedPage | undefined, other: PresentedPage | undefined) =>
  one?.fileId === other?.fileId && one?.userId === other?.userId;

/** Loads what the server holds, with a second try after a refusal. False: it doesn't tell. */
export function isTold(load: () => Promise<unknown>, isWanted: () => boolean): Promise<boolean> {
  const tryOnce = () => untilAnswered(load, isWanted).then(() => true);
  return tryOnce()
    .catch(tryOnce)
    .catch((error) => (publicClassIpc.consoleLog(error, 'warn'), false));
}

/** By its record a page is shown, and this teacher has to end that. `replaced`: a colleague's that gave way to him. */
function isOver(page: PresentedPage, replaced?: PresentedPage): boolean {
  const { isRoundTable, isHost } = useRoomModule();
  const { onStage, isStillShowing } = useMulTeachersModule();
  const { shared } = useStatusBarModule();
  if (usePictureModule().wanted || shared === 'board' || shared === 'course') return false;
  if (isOwn(page.userId)) return true;
  const isAbandoned = !isStillShowing(page.userId) && (isHost || !isRoundTable);
  return onStage && (isAbandoned || isSame(page, replaced));
}

/**
 * The server's records of which teacher shows which page. They are changed one after another: an older order must
 * not undo a newer one.
 */
export class PageRecords {
  private readonly inTurn = atMost(1);
  private readonly turned = new InStep(() => this.inTurn(() => this.tellTurn()));
  private readonly unseen = new InStep(() => this.inTurn(() => this.endUnseen()));
  /** A colleague's page that this teacher has taken out of the picture. */
  private replaced: PresentedPage | undefined;
  /** The server keeps something newer than what was loaded. */
  private isOutdated = false;
  /** This teacher's live has begun, and nothing has been shown since. */
  private isNewLive = false;

  constructor(private readonly services: Neighbours) {
    const { shown } = services.board;
    const picture = usePictureModule();
    watch(
      () => {
        const { fileId, index, userId } = picture.page ?? {};
        const isReady = useStatusBarModule().boardState === BoardStates.success;
        return [shown.fileId, shown.index, fileId, index, userId, isReady, !picture.wanted].join(' ');
      },
      () => void this.turned.update(),
    );
  }

  async load(): Promise<void> {
    const { room } = this.services;
    await Promise.all([room.getCourseware(), room.getUsingWhiteboard()]);
    this.isOutdated = false;
    usePictureModule().isReady = true;
  }

  /**
   * From now on this teacher shows that page. False: a colleague was quicker. Rejects when the server refuses it; a
   * refused look at its records says nothing about them.
   */
  claim(place: Place, isWanted: () => boolean): Promise<boolean> {
    const picture = usePictureModule();
    const before = picture.page;
    const isOthers = () => picture.page !== undefined && !isOwn(picture.page.userId);
    this.isNewLive = false;
    let isSent = false;
    const send = async () => {
      // No answer is no refusal, and by now a colleague may show something newer.
      const isKnown = isSent && (await isTold(() => this.load(), isWanted));
      if (isKnown && isOthers() && !isSame(picture.page, before)) return false;
      isSent = true;
      await this.record(place);
      if (!useRoomModule().isRoundTable || !(await isTold(() => this.load(), isWanted))) return true;
      // A late order has ended the record, or the document was closed: then the server refuses it.
      if (!picture.page) await this.record(place);
      return !isOthers();
    };
    return this.inTurn(async () => isWanted() && untilAnswered(send, isWanted));
  }

  private async record({ fileId, index }: Place): Promise<void> {
    this.isOutdated = true;
    const active_page = index + 1;
    if (fileId === DEFAULT_FILE) {
      await coursewareCommands.updateWhiteboardUse({ active: 1, active_page });
      return;
    }
    const { alive_id = '', wx_nickname = '' } = useRoomModule().roomInfo;
    const file = usePublicClassStore().coursewareListUsing.find(({ fid }) => fid === fileId);
    const file_id = file?.file_id ?? '';
    const active_user_id = ownUserId();
    const record = { file_id, active_page, active_user_id, active_user_name: wx_nickname };
    await coursewareCommands.update(record);
    // After a restart the teacher goes on from here.
    LocalStore.setData({ courseUsingConfig: { alive_id, user_id: active_user_id, file_id, active_page } });
  }

  /**
   * The presenter's client tells the server which page is shown, however it came there: pages are turned, and one
   * before it may be deleted by somebody else.
   */
  private async tellTurn(): Promise<void> {
    const picture = usePictureModule();
    const { board, run } = this.services;
    const isPresenting = () => !picture.wanted && !run.isOut && isOwn(picture.page?.userId ?? '');
    const { page } = picture;
    const { fileId, index } = board.shown;
    if (!page || !isPresenting() || (page.fileId === fileId && page.index === index)) return;
    // Another teacher who takes over tells the server before he turns the page.
    await this.load();
    if (!isPresenting() || picture.page?.fileId !== page.fileId) return;
    if (page.fileId === fileId) {
      await this.record({ fileId, index: board.shown.index });
      await this.load();
    } else if (useStatusBarModule().boardState === BoardStates.success) {
      // The teacher's last client may have closed before the whiteboard's server heard of the page.
      board.showPage(page.fileId, page.index);
    }
  }

  /** Ends the record of a page that viewers don't see any more: the own one, or the given one of a colleague. */
  release(replaced?: PresentedPage): Promise<void> {
    this.replaced = replaced;
    return this.unseen.update();
  }

  /** Ends what others have shown before this teacher's live, unless somebody on stage of a round table goes on. */
  beginLive(): void {
    const { recorded } = usePictureModule();
    this.isNewLive = true;
    void this.release(useRoomModule().isRoundTable ? undefined : recorded);
  }

  /** From now on pages end that nobody shows any more, whether their presenter has gone or told of them too late. */
  followAbandoned(): void {
    const picture = usePictureModule();
    const isLeft = () => {
      const { seen, recorded } = picture;
      return (!seen || seen.kind === 'screen') && recorded !== undefined && isOver(recorded);
    };
    watchDebounced(isLeft, (isNow) => isNow && void this.unseen.update(), {
      debounce: SETTLED_MS,
      immediate: true,
    });
  }

  private async endUnseen(): Promise<void> {
    const { room, run } = this.services;
    const picture = usePictureModule();
    const leftBy = () => {
      const { recorded } = picture;
      return !run.isOut && recorded && isOver(recorded, this.replaced) ? recorded.userId : '';
    };
    const isOthers = leftBy() !== '' && !isOwn(leftBy());
    if (this.isOutdated || this.isNewLive || isOthers) await this.load();
    // Its presenter may have come on stage a moment ago.
    if (isOthers) await room.refreshOnlineUsers();
    const teacher = leftBy();
    if (teacher) await room.endPages((userId) => userId === teacher);
    if (this.isNewLive && !picture.wanted && !run.isOut) await this.endWebDocuments();
  }

  /** Viewers have documents from a web page, too. Some servers end every document with them. */
  private async endWebDocuments(): Promise<void> {
    const { page } = usePictureModule();
    this.isNewLive = false;
    if (page?.kind === 'course' && (isOwn(page.userId) || useRoomModule().isRoundTable)) return;
    this.services.quorvoTim
      .sendSysIm({ system_type: 0, system_action: 'cancelCourseware' })
      .catch(publicClassIpc.logFailure);
    await shopCommands.cancelWebCourseware().catch(publicClassIpc.logFailure);
  }
}
