import { translator, type TextKey } from '../language';
import { fileKindOf, FileStates, MaterialTypes, type FileKind, type FileState } from './kinds';
import type { ListedFile } from './records';
import type { UploadRecord } from './upload-records';

export const STATE_TEXTS: Readonly<Record<FileState, TextKey>> = {
  [FileStates.READY]: 'transcodeComplete',
  [FileStates.TRANSCODING]: 'transcoding',
  [FileStates.UPLOADING]: 'uploading',
  [FileStates.UPLOAD_FAILED]: 'uploadFail',
  [FileStates.TRANSCODING_FAILED]: 'transcodeFail',
};

export interface FileRow {
  /** The client's own key of the upload; the file keeps it on the platform. */
  fileKey: string;
  /** Missing until the file is registered. */
  materialId?: string;
  fileName: string;
  fileUrl: string;
  kind: FileKind | undefined;
  kilobytes: number;
  /** Missing for files that the platform has withdrawn. */
  state?: FileState;
  /** 0 to 100. */
  progress: number;
  pageCount: number;
  /** Why it can't be used, or what its pages lack, in the user's words. */
  note: string;
  /** Begins the addresses of a document's pages; the address of the page that shows slides. */
  resultUrl: string;
  /** Of a document's pages: "1280x720". */
  resolution: string;
}

const DEAL_STATES: Partial<Record<number, FileState>> = {
  0: FileStates.TRANSCODING,
  1: FileStates.TRANSCODING,
  2: FileStates.READY,
  3: FileStates.TRANSCODING_FAILED,
};

function stateOf({ state, deal_state }: ListedFile, kind: FileKind | undefined): FileState | undefined {
  if (state !== 0) return undefined;
  // Only documents are turned into pages.
  if (kind && kind.type !== MaterialTypes.DOCUMENT) return FileStates.READY;
  return DEAL_STATES[deal_state] ?? FileStates.UPLOAD_FAILED;
}

/** How far the pages of a document are; platforms may say more or less about it. */
export function conversionOf({
  page_count: pageCount,
  pages_done,
  err_msg_zh,
  err_msg_en,
}: Pick<ListedFile, 'page_count' | 'pages_done' | 'err_msg_zh' | 'err_msg_en'>) {
  return {
    progress: pageCount && pages_done !== undefined ? (100 * pages_done) / pageCount : 100,
    pageCount,
    note: (translator.locale === 'zh' ? err_msg_zh : err_msg_en) ?? '',
  };
}

/** The first pages can be used; the others are still coming, unless a note says why they don't. */
export const isPartial = ({ state, progress }: FileRow) => state === FileStates.READY && progress < 100;

/** Whether the server still works on the file, so that its row changes by itself. */
export const isConverting = (row: FileRow) =>
  row.state === FileStates.TRANSCODING || (isPartial(row) && !row.note);

/** With a bound phone sizes come in KB, else in bytes. */
const kilobytesOf = (size: number, isBindPhone: boolean) => (isBindPhone ? size : size / 1024);

export function rowOfListed(file: ListedFile, isBindPhone: boolean): FileRow {
  const { id, material_id, material_property, file_name, file_url } = file;
  const kind = fileKindOf(file_url, file_name);
  return {
    fileKey: material_property?.file_id || id || material_id || '',
    materialId: material_id || id,
    fileName: file_name,
    fileUrl: file_url,
    kind,
    kilobytes: kilobytesOf(file.file_size, isBindPhone),
    state: stateOf(file, kind),
    ...conversionOf(file),
    resultUrl: file.result_url,
    resolution: file.resolution,
  };
}

export function rowOfUpload(upload: UploadRecord, isBindPhone: boolean): FileRow {
  const { fileKey, fileName, fileSize, state, progress } = upload;
  return {
    fileKey,
    fileName,
    fileUrl: '',
    kind: fileKindOf(fileName),
    kilobytes: kilobytesOf(fileSize, isBindPhone),
    state,
    progress,
    pageCount: 0,
    note: '',
    resultUrl: '',
    resolution: '',
  };
}

export function sizeText(kilobytes: number): string {
  if (kilobytes < 1024) return `${kilobytes.toFixed(2)}KB`;
  if (kilobytes < 1024 ** 2) return `${(kilobytes / 1024).toFixed(2)}MB`;
  return `${(kilobytes / 1024 ** 2).toFixed(2)}GB`;
}

/** "0.02G / 20G"; what is used never rounds up. */
export function capacityText(usedMegabytes: number, ownMegabytes: number): string {
  const used = (usedMegabytes / 1024).toFixed(3).slice(0, -1);
  return `${used}G / ${(ownMegabytes / 1024).toFixed(0)}G`;
}

/** The part of a name that a rename starts with, up to its first point. */
export const editableName = (fileName: string): string => fileName.split('.', 1)[0]!;

/** The file keeps its suffix; what stood between two points goes. */
export function renamed(fileName: string, text: string): string {
  const point = fileName.lastIndexOf('.');
  return point < 0 ? text : text + fileName.slice(point);
}
