import { useBoardModule, type BoardPageInfo } from '@classroom/store';

/** A file without a record: its pages follow the teacher's. */
const UNKNOWN: BoardPageInfo = { boardSyncStatus: true, boardMaxPage: 0, boardPage: 0 };

export const pageRecordOf = (fileId: string): Readonly<BoardPageInfo> =>
  useBoardModule().getBoardSyncInfo[fileId] ?? UNKNOWN;

/** Students turn this file's pages themselves. */
export const isIndependent = (fileId: string): boolean => !pageRecordOf(fileId).boardSyncStatus;

export function changePageRecord(fileId: string, change: Partial<BoardPageInfo>): void {
  const pageInfo = { ...pageRecordOf(fileId), ...change };
  useBoardModule().commit('setBoardPageInfo', { boardId: fileId, pageInfo });
}
