/*
 * Keeps the documents of a live as rows and takes a new file through storage, registration and
 * conversion. Each finished step of an upload is written to the keeper, so a retry or the next
 * window goes on from there instead of starting again. Looks at the server's list merge it with
 * the uploads still under way, and repeat while a document is unfinished or the last look failed.
 * Putting a document to use adds it to the whiteboard first and then records it in the room.
 */
import { shallowReactive } from 'vue';
import { settlesOnBoard } from '@foundation/board';
import {
  conversionOf,
  courseFileText,
  FileStates,
  fileKindOf,
  isConverting,
  MaterialTypes,
  uploadFailureText,
  type FileRow,
  type FileState,
} from '@foundation/courseware';
import { carryOut, failureText, leaveTrace, untilAnswered } from '@foundation/http';
import { t } from '@foundation/language';
import { getFileExtension } from '@foundation/utilities';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { latestOnly } from '@foundation/utilities/latest-only';
import { filterDaviv, usePublicClassStore } from '../../store';
import { libraryCommands, type LibraryFile } from '../api';
import type { BoardService, CoursewareEvents } from '../contract';
import type { LiveErrorReports } from '../reports/error-reports';
import type { RoomService } from '../room/room-service';
import { KeptUploads, uploadOf, type KeptUpload, type UploadKeeper } from './kept-uploads';
import type { LiveUploads } from './live-uploads';
import { uploadText } from './texts';

const COURSEWARE = 'courseware';
const MEGABYTE = 1024 * 1024;
/**
 * The limit itself is refused: 200 × 1,048,576 = 209,715,200 bytes is too large, one byte less is
 * accepted.
 */
const LARGEST_BYTES = 200 * MEGABYTE;
const MOST_IN_USE = 5;
/**
 * Counted from the end of a look, so a slow answer does not let looks pile up.
 */
const WATCH_MS = 5000;

/**
 * A code outside this table gives no state. A list row then stays without one, while a fresh
 * registration is taken as converting.
 */
const STATES: Partial<Record<number, FileState>> = {
  0: FileStates.TRANSCODING,
  1: FileStates.TRANSCODING,
  2: FileStates.READY,
  3: FileStates.TRANSCODING_FAILED,
};

interface Neighbours {
  room: Pick<RoomService, 'addCourseware' | 'getCourseware'>;
  board: BoardService;
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
  uploads: Pick<LiveUploads, 'upload'>;
}

/** The live's documents. Uploads go on without the dialog, and after the window was closed. */
export class CoursewareLibrary extends TinyEventEmitter<CoursewareEvents> {
  /**
   * Reactive at the first level only: a change inside a row or a push into the array would not be
   * noticed. Rows are therefore replaced by new arrays.
   */
  readonly state = shallowReactive({
    rows: [] as readonly FileRow[],
    isLoading: false,
    isKnown: false,
    failure: '',
    /** The document that is being put on the whiteboard. */
    openedKey: '',
  });
  private watching: ReturnType<typeof setTimeout> | undefined;
  /** By the key of their row. */
  private readonly uploads = new Map<string, KeptUpload<typeof COURSEWARE>>();
  private readonly kept: KeptUploads<typeof COURSEWARE>;
  private readonly begin = latestOnly();

  constructor(
    private readonly services: Neighbours,
    keeper: UploadKeeper,
  ) {
    super();
    this.kept = new KeptUploads(keeper, [COURSEWARE]);
  }

  /* List */

  load(): Promise<void> {
    // Set here and not in follow, so the repeated looks in the background do not show the list as
    // loading.
    this.state.isLoading = true;
    return this.follow();
  }

  private async follow(): Promise<void> {
    // A newer look makes this one outdated. Its answer or error is then dropped, and the newer one
    // sets the state and goes on watching.
    const isLatest = this.begin();
    const { state } = this;
    clearTimeout(this.watching);
    try {
      const { lists } = await libraryCommands.files();
      if (!isLatest()) return;
      // Read after the answer has come, so progress made during the request is kept. Uploads go in
      // front and the server's list is turned round: m_1, m_2 appears as m_2, m_1.
      const uploads = state.rows.filter(({ fileKey }) => this.uploads.has(fileKey));
      Object.assign(state, { rows: [...uploads, ...lists.map(rowOf).reverse()], isKnown: true, failure: '' });
    } catch (error) {
      if (!isLatest()) return;
      // The old rows stay visible beside the failure, which also makes the watching go on.
      state.failure = failureText(error, t('l_failToGetList'));
    }
    state.isLoading = false;
    this.watch();
  }

  /** Until every document is ready: the server may convert a failed one again. */
  private watch(): void {
    clearTimeout(this.watching);
    const { rows, failure } = this.state;
    const isOpenEnded = (row: FileRow) => row.state !== FileStates.READY || isConverting(row);
    // Rows without a materialId are local uploads, which a look at the server would not advance,
    // so they do not count. Once the documents are ready and the last look succeeded, no timer is
    // set.
    const isWaiting = failure || rows.some((row) => row.materialId && isOpenEnded(row));
    if (isWaiting) this.watching = setTimeout(() => void this.follow(), WATCH_MS);
  }

  private change(fileKey: string, change: Partial<FileRow>): void {
    this.state.rows = this.state.rows.map((row) => (row.fileKey === fileKey ? { ...row, ...change } : row));
  }

  /* Uploads */

  get isUploading(): boolean {
    return this.state.rows.some(({ state }) => state === FileStates.UPLOADING);
  }

  private refusalOf({ name, size }: File): string | undefined {
    // Asked first, so during an upload even an unsuitable file gets the notice to wait.
    if (this.isUploading) return t('l_waitCoursewareUpload');
    if (fileKindOf(name)?.type !== MaterialTypes.DOCUMENT) return t('l_support');
    if (size === 0) return courseFileText('empty');
    return size >= LARGEST_BYTES ? t('l_limitCoursewareUpload') : undefined;
  }

  async upload(file: File): Promise<void> {
    const refusal = this.refusalOf(file);
    if (refusal) {
      this.emit('failed', refusal);
      return;
    }
    const upload = uploadOf(COURSEWARE, file);
    void this.kept.put(upload);
    this.show(upload);
    // Handles its own failures, so the promise of an upload resolves whether or not the document
    // arrived.
    await this.bring(upload.key);
  }

  /** Goes on with what an earlier window of this live has left. */
  async resume(): Promise<void> {
    // Leaves out uploads that this window already has, which would otherwise get a second row and
    // run twice.
    const left = (await this.kept.left()).filter(({ key }) => !this.uploads.has(key));
    // The rows are shown before the first upload goes on. They stand as uploading, so a new file
    // is refused until the queue is through; the uploads then run one after another.
    left.forEach((upload) => this.show(upload));
    for (const { key } of left) await this.bring(key);
  }

  async retry({ fileKey }: FileRow): Promise<void> {
    if (this.isUploading) this.emit('failed', t('l_waitCoursewareUpload'));
    else await this.bring(fileKey);
  }

  private show(upload: KeptUpload<typeof COURSEWARE>): void {
    this.uploads.set(upload.key, upload);
    this.state.rows = [rowOfUpload(upload), ...this.state.rows];
  }

  /**
   * Takes an upload from wherever it stopped to a listed document; a first try, a retry and a
   * resumed upload come through here. An unknown key is ignored.
   */
  private async bring(fileKey: string): Promise<void> {
    const upload = this.uploads.get(fileKey);
    if (!upload) return;
    // The size is sent in megabytes: 1,572,864 bytes become 1.5.
    const param = { file_name: upload.name, file_size: upload.bytes / MEGABYTE };
    const report = (api_msg: object) =>
      this.services.quorvoErrorReport.report({ api_url: 'upload_courseware', api_msg });
    this.change(fileKey, { state: FileStates.UPLOADING, progress: 0 });
    try {
      const res = await this.register(await this.store(upload), param);
      // From here the server's list answers for the document. Forgetting it before the next look
      // keeps it from showing twice, once as an upload and once as a listed file.
      this.forget(fileKey);
      const state = STATES[res.change_to_image_state] ?? FileStates.TRANSCODING;
      this.change(fileKey, { materialId: res.file_id, state, progress: 100 });
      report({ res, param });
      await this.follow();
    } catch (error) {
      // The upload is not forgotten, so a retry finds the steps that are already done.
      this.change(fileKey, { state: FileStates.UPLOAD_FAILED });
      this.emit('failed', uploadFailureText(error, t('l_coursewareUploadFailed')));
      report({ err: String(error), param });
    }
  }

  private async store(upload: KeptUpload<typeof COURSEWARE>): Promise<KeptUpload<typeof COURSEWARE>> {
    const { key, stored } = upload;
    // The file already lies in the storage, so a retry after a failed registration does not send
    // it again.
    if (stored) return upload;
    const file = await this.kept.fileOf(upload);
    // Cut off, not rounded: a fraction of 0.999 shows 99, and 100 appears only at the end.
    const progress = (fraction: number) => this.change(key, { progress: Math.trunc(100 * fraction) });
    const address = await this.services.uploads.upload(file, { progress, isPatient: true });
    // The address takes the place of the file, which is not needed for the registration.
    const rest = { ...upload, file: undefined, stored: { address, cover: '', videoId: '', seconds: 0 } };
    // Awaited, so the address is noted before the registration starts; a window closed after that
    // resumes without another upload.
    await this.keep(rest);
    return rest;
  }

  /** Once, also when the answer is lost or the window closes meanwhile: an entry that is new in the list is it. */
  private async register(
    upload: KeptUpload<typeof COURSEWARE>,
    file: { file_name: string; file_size: number },
  ) {
    const { listedBefore } = upload;
    // The ids listed before the first attempt tell a new document from an older one of the same
    // name. With m_1 and m_0 noted and m_2 in the list later, m_2 is the upload, even if m_0 has
    // the same name.
    const before = listedBefore ?? (await untilAnswered(listed)).map(({ file_id }) => file_id);
    const find = async () =>
      (await listed()).find(
        ({ file_id, file_name }) => file_name === upload.name && !before.includes(file_id),
      );
    // Noted ids mean that an earlier attempt may have reached the server, so the list is searched
    // before anything is sent. On a first attempt there is nothing to search for.
    const found = listedBefore && (await untilAnswered(find));
    if (found) return found;
    // Must be kept before the request goes out. Noted later, a window closing in between would
    // leave no way to recognise the document.
    if (!listedBefore) await this.keep({ ...upload, listedBefore: before });
    const file_url = upload.stored!.address;
    // The search also serves as the check when the answer is lost: finding the document counts as
    // the answer, and it is not registered twice.
    return untilAnswered(() => carryOut(() => libraryCommands.add({ ...file, file_url }), find));
  }

  private async keep(upload: KeptUpload<typeof COURSEWARE>): Promise<void> {
    // Memory and keeper get the same version: a retry in this window reads the first, the next
    // window the second.
    this.uploads.set(upload.key, upload);
    await this.kept.put(upload);
  }

  private forget(fileKey: string): void {
    this.uploads.delete(fileKey);
    this.kept.remove(fileKey);
  }

  isInUse({ materialId }: FileRow): boolean {
    // An upload without a materialId is unknown to the room and so cannot be in use.
    return materialId !== undefined && usePublicClassStore().coursewareUsingIds.includes(materialId);
  }

  /** One whose upload failed is known here only. */
  async delete(row: FileRow): Promise<void> {
    const { fileKey, materialId } = row;
    // Somebody may have opened it while this teacher was being asked.
    if (this.isInUse(row)) {
      this.emit('failed', filterDaviv(t('l_cannotDeleteRemind')));
      return;
    }
    // True once the id is absent, which an empty list fulfils as well; undefined leaves the
    // question open.
    const isGone = async () => (await listed()).every(({ file_id }) => file_id !== materialId) || undefined;
    try {
      if (materialId) await carryOut(() => libraryCommands.remove(materialId), isGone);
      else this.forget(fileKey);
    } catch (error) {
      leaveTrace(error);
      this.emit('failed', t('l_deleteCoursewareFailed'));
      return;
    }
    // Taken out at once, without waiting for the list that is requested below.
    this.state.rows = this.state.rows.filter((row) => row.fileKey !== fileKey);
    this.emit('deleted');
    // A list on its way may still hold it.
    void this.follow();
  }

  /* Use */

  /** Opens a document in the room. False: it is not open, and "failed" has told why. */
  async use(row: FileRow): Promise<boolean> {
    // The key also serves as a lock: while one document is being opened, a further call gives
    // false and starts nothing.
    if (this.state.openedKey) return false;
    this.state.openedKey = row.fileKey;
    try {
      await this.open(row);
      return true;
    } catch (error) {
      this.emit('failed', failureText(error));
      return false;
    } finally {
      // Released after success and failure alike; otherwise one failed document would block the
      // following ones.
      this.state.openedKey = '';
    }
  }

  /**
   * The checks come before the first change, so a refused document leaves whiteboard and room as
   * they were. What goes wrong is thrown, and use turns it into the event.
   */
  private async open({ materialId = '', fileName, resultUrl, resolution, pageCount }: FileRow) {
    const { room, board } = this.services;
    const live = usePublicClassStore();
    // With five documents in use, a sixth is refused.
    if (live.coursewareListUsing.length >= MOST_IN_USE) throw new Error(t('l_maxCourseware'));
    const file = { url: resultUrl, resolution, title: fileName, pages: pageCount };
    // Names the first empty value in the order written above. A page count of 0 counts as missing
    // too, so a document without known pages is not opened.
    const missing = Object.entries(file).find(([, value]) => !value)?.[0];
    if (missing) throw new Error(`${t('l_missingNecessaryParameters')}: ${missing}`);
    if (!board.board) throw new Error(uploadText('noBoard'));
    const fid = board.board.addTranscodeFile(file, false);
    // Waits until the board lists the file under its fid, so the room does not record a document
    // that the board has not taken.
    const isThere = await settlesOnBoard(board.board, ({ files }) => files.some((one) => one.fid === fid));
    if (!isThere) throw new Error(uploadText('noBoard'));
    const record = {
      fid,
      file_id: materialId,
      file_name: fileName,
      file_type: getFileExtension(fileName),
      active_page: 0,
      page_count: pageCount,
      thumbnail_url: resultUrl,
    };
    await carryOut<unknown>(
      () => room.addCourseware(record),
      async () => (await room.getCourseware()).some(({ file_id }) => file_id === materialId) || undefined,
    );
    // Selected last, after the room has the document.
    live.selectedFileId = materialId;
  }
}

const listed = async () => (await libraryCommands.files()).lists;

function rowOf(file: LibraryFile): FileRow {
  // An unknown code leaves this undefined, which is not READY, so the row keeps the watching
  // alive.
  const state = STATES[file.change_to_image_state];
  const conversion = conversionOf(file);
  // Used when a conversion failed without a reason. The note must stand after the spread below, or
  // the empty one from there would win.
  const unknownReason = state === FileStates.TRANSCODING_FAILED ? uploadText('unknownReason') : '';
  return {
    fileKey: file.file_id,
    materialId: file.file_id,
    fileName: file.file_name,
    fileUrl: '',
    kind: fileKindOf(file.file_name),
    kilobytes: 0,
    state,
    ...conversion,
    note: conversion.note || unknownReason,
    resultUrl: file.result_url,
    resolution: file.resolution,
  };
}

/**
 * Has no materialId until the registration, which marks it as local for watching and deleting.
 * Address, pages and resolution stay empty until the server's row replaces it; 2,048 bytes show as
 * 2 kilobytes.
 */
const rowOfUpload = ({ key, name, bytes }: KeptUpload<string>): FileRow => ({
  fileKey: key,
  fileName: name,
  fileUrl: '',
  kind: fileKindOf(name),
  kilobytes: bytes / 1024,
  state: FileStates.UPLOADING,
  progress: 0,
  pageCount: 0,
  resultUrl: '',
  resolution: '',
  note: '',
});
