/*
 * Opens courseware on the board and tells which file is shown there. A request takes a lock,
 * passes the permission, board and video checks, and is then added in the way its type needs;
 * after that the code waits until the board has it or reports a failure. A copy of the board's
 * content, renewed on board events, answers what is shown and what a deletion touches, while
 * opening reads the board itself afresh.
 */
import { ref, shallowRef } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useAuthModule, useBoardModule, useRootStore, useToolsModule } from '@classroom/store';
import {
  boardAddress,
  type BoardContent,
  contentOf,
  countElements,
  fileOnBoard,
  followBoard,
  settlesOnBoard,
} from '@foundation/board';
import { isFilmPlayable, MaterialTypes, type FileRow, type MaterialType } from '@foundation/courseware';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { filmText } from '@foundation/language/film-text';
import { isConfirmed, toast } from '@foundation/ui';
import { uncoverBoard } from '../../orders/clear-board';
import { useClassroom } from '../../page';
import type { BoardService } from '../../services/board/board-service';
import { ownId } from '../../services/lesson-commands';
import { coursewareText } from './texts';

const LARGE_VIDEO_KB = 512_000;
/**
 * These words go into the log as they are, whatever language the user has chosen.
 */
const LOGGED_KINDS: Record<MaterialType, string> = {
  [MaterialTypes.VIDEO]: '视频',
  [MaterialTypes.AUDIO]: '音频',
  [MaterialTypes.PICTURE]: '图片',
  [MaterialTypes.DOCUMENT]: '文档',
};
/**
 * Content until a board has been read. Its empty `current` keeps documents, videos and pictures
 * from counting as shown.
 */
const NOTHING: BoardContent = { current: '', files: [], elements: [] };

/**
 * Pictures and audio lie on a page as elements and are found by counting; documents and videos are
 * files with an id of their own.
 */
const isElement = (type: MaterialType) => type === MaterialTypes.PICTURE || type === MaterialTypes.AUDIO;
const typeOf = ({ kind }: FileRow): MaterialType => kind?.type ?? MaterialTypes.DOCUMENT;

/** Puts courseware on the board, one file at a time. `hide` clears the way to the board. */
export function useCourseware(hide: () => void) {
  const { services, ipc } = useClassroom();
  const { ToolService, quorvoMsg, quorvoCourseWare, sensorsLogService } = services;
  const root = useRootStore();
  const auth = useAuthModule();
  const music = useBoardModule();

  /** The file that is being opened. */
  const openedKey = ref('');
  // Shallow, so only replacing the whole value is noticed. Changing something inside it would not
  // update the views.
  const content = shallowRef(NOTHING);

  followBoard(services, (board) => {
    // Run once at the start too, since a board may have content before its first event.
    const look = () => (content.value = contentOf(board.board));
    look();
    return [board.on('fileChanged', look), board.on('gotoBoard', look), board.on('addElement', look)];
  });

  // Audio has no page to compare with, so it needs both the music status and an element with its
  // address. The others are shown when their file id is the current one.
  const isShown = (row: FileRow): boolean =>
    typeOf(row) === MaterialTypes.AUDIO
      ? music.getMusicStatus && countElements(content.value, boardAddress(row)) > 0
      : content.value.current !== '' && fileOnBoard(content.value, row) === content.value.current;

  const isBlocked = (row: FileRow): boolean =>
    Boolean(auth.getIsMP4) && typeOf(row) === MaterialTypes.PICTURE;

  /** Before class whoever opens a video or music plays it alone: the other teachers and assistants know. */
  function tellOpener(type: MaterialType): void {
    const isMedia = type === MaterialTypes.VIDEO || type === MaterialTypes.AUDIO;
    if (root.inClass || !isMedia) return;
    const courseWareType = type === MaterialTypes.VIDEO ? Tools.VIDEO : Tools.AUDIO;
    quorvoMsg.sentCustomMsg({
      type: Kinds.COURSEWARE_BEFORE_CLASS_MSG,
      data: { userId: ownId(), courseWareType },
    });
    // The message informs the others, who store the opener in `useMediaOpeners`; this writes the
    // same key and value for the user's own window.
    useToolsModule().commit('setToolUsedKey', { key: courseWareType, value: ownId() });
    ToolService.addTool(courseWareType, 0).catch(ipc.logFailure);
  }

  /** Files are loaded by HTTPS wherever the operator's platform has it. */
  const secureAddress = (address: string): string =>
    ipc.getConfig('bigClass', 'protocol').protocol === 'http'
      ? address
      : address.replace(/^http:/i, 'https:');

  function addMusic(board: BoardService, { fileName }: FileRow, address: string): void {
    // Must come before the commit below, which overwrites the id of the previous music; after that
    // its element could no longer be found for removal.
    if (music.getMusicId) board.board.removeElement(music.getMusicId);
    if (!root.inClass) toast.error(t('AudioFileNotShareUntilCourseStarted'));
    // Keeps what stands before the first dot: "song.mp3" gives "song". `split` returns at least
    // one entry here, so the `!` holds.
    const name = fileName.split('.', 1)[0]!;
    // The players of the others read the name from the address.
    const id = board.addMusic(`${address}?quorvoName=${encodeURIComponent(name)}`);
    music.commit('setMusicObj', { id, name, status: true });
  }

  /** False when the file lacks something. */
  function addPages(board: BoardService, row: FileRow, url: string): boolean {
    const file = { title: row.fileName, resolution: row.resolution, url, pages: row.pageCount };
    // Every empty value counts as missing, 0 pages included. With `url` '' and `pages` 0 the
    // message names "url, pages".
    const missing = Object.entries(file).flatMap(([name, value]) => (value ? [] : name));
    if (missing.length > 0) {
      toast.error(coursewareText('incomplete', { fields: missing.join(', ') }));
      return false;
    }
    board.addCourseWare(file);
    return true;
  }

  /** False when the user has been told why not. */
  function add(board: BoardService, row: FileRow): boolean {
    const address = boardAddress(row);
    const type = typeOf(row);
    // A file that is on the board already is switched to and not added again, so opening it twice
    // leaves one copy.
    const fid = fileOnBoard(contentOf(board.board), row);
    if (fid) board.switchFile(fid);
    else if (type === MaterialTypes.DOCUMENT) return addPages(board, row, address);
    else if (type === MaterialTypes.VIDEO) board.addVideoFile(secureAddress(address));
    else if (type === MaterialTypes.PICTURE) board.addImage(address);
    else addMusic(board, row, address);
    return true;
  }

  async function open(row: FileRow): Promise<void> {
    await ToolService.checkToolAuthWithoutRole(ownId(), Tools.COURSEWARE);
    // Taken only after the permission check, because the board may have come or changed during
    // that wait.
    const board = services.quorvoBoard;
    if (!board?.initFinished) {
      toast.error(coursewareText('noBoard'));
      return;
    }
    const type = typeOf(row);
    if (type === MaterialTypes.VIDEO && !(await isFilmPlayable(secureAddress(row.fileUrl)))) {
      toast.error(filmText('unplayable'));
      return;
    }
    hide();
    sensorsLogService.sentLog('click_butt', {
      page_button: '使用课件',
      button_status: '1',
      p_cmm1: LOGGED_KINDS[type],
    });
    // Without consent to a very large video nothing is added, and the event for sharing the screen
    // is sent instead.
    if (type === MaterialTypes.VIDEO && !(await mayPlay(row))) {
      quorvoCourseWare.emit('useShareScreen');
      return;
    }
    tellOpener(type);
    // Counted before adding, because the same picture may lie on the page already. If it is there
    // once, only a count of 2 proves that the new one has arrived.
    const before = countElements(contentOf(board.board), boardAddress(row));
    if (!add(board, row)) return;
    uncoverBoard(services);
    const isThere = await settlesOnBoard(board.board, (now) =>
      isElement(type)
        ? countElements(now, boardAddress(row)) > before
        : fileOnBoard(now, row) === now.current,
    );
    const isRefused = type === MaterialTypes.PICTURE && board.isPictureTooLarge;
    if (!isThere) toast.error(coursewareText(isRefused ? 'tooManyPixels' : 'notShown'));
  }

  // Opens one file at a time. The key is set before the first wait, so a second press during the
  // opening finds it and is turned away.
  async function switchFile(row: FileRow): Promise<void> {
    if (openedKey.value) {
      toast.error(coursewareText('inUse'));
      return;
    }
    openedKey.value = row.fileKey;
    try {
      await open(row);
    } catch (error) {
      toast.error(failureText(error));
    } finally {
      // Runs after early returns and failures as well; a key left behind would block every later
      // opening.
      openedKey.value = '';
    }
  }

  return {
    openedKey,
    isShown,
    isBlocked,
    switchFile,

    /** What is asked before a file is deleted: the class may be looking at it. */
    deletionQuestion: (row: FileRow): string =>
      fileOnBoard(content.value, row) ? coursewareText('deleteOpened') : t('deleteSingleItem'),

    /** A file that was deleted leaves the board as well. */
    removeFromBoard(row: FileRow): void {
      const fid = fileOnBoard(content.value, row);
      if (fid) services.quorvoBoard?.deleteFile(fid);
    },
  };
}

export type Courseware = ReturnType<typeof useCourseware>;

/** Very large videos stutter on the board; a screen share suits them better. */
async function mayPlay({ kilobytes }: FileRow): Promise<boolean> {
  // 512,000 KB are 500 MB. A video of exactly that size still plays without a question.
  if (kilobytes <= LARGE_VIDEO_KB) return true;
  return isConfirmed({
    title: t('mp4UsingExceed'),
    confirmText: t('mp4UsingConfirmText'),
    cancelText: t('mp4UsingCancelText'),
    buttonRightDown: true,
    isShadowClose: false,
    width: 680,
  });
}
