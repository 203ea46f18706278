/*
 * Keeps the music that is playing and, per board id, the page info of each board. An entry starts
 * with setBoardPageInfo, which stores a whole record; the three page commits then change one field
 * of it. The getters hand out the state as it is.
 */
import { defineSharedStore, setter } from '../define-shared-store';
import { StoreModulePaths } from '../paths';

/** Pages count from 0. */
export interface BoardPageInfo {
  boardPage: number;
  boardMaxPage: number;
  /** The students' pages follow the teacher's. */
  boardSyncStatus: boolean;
}

type PageCommit<Field extends keyof BoardPageInfo> = { boardId: string } & Pick<BoardPageInfo, Field>;

export const useBoardModule = defineSharedStore(StoreModulePaths.boardModule, {
  state: () => ({
    musicName: '',
    musicId: '',
    musicStatus: false,
    boardPageInfo: {} as Record<string, BoardPageInfo>,
  }),
  getters: {
    getMusicId: (state) => state.musicId,
    getMusicName: (state) => state.musicName,
    getMusicStatus: (state) => state.musicStatus,
    getBoardSyncInfo: (state) => state.boardPageInfo,
  },
  commits: {
    setMusicStatus: setter('musicStatus'),
    setMusicObj(state, { id, name, status }: { id: string; name: string; status: boolean }) {
      Object.assign(state, { musicId: id, musicName: name, musicStatus: status });
    },
    setBoardPageInfo(state, { boardId, pageInfo }: { boardId: string; pageInfo: BoardPageInfo }) {
      state.boardPageInfo[boardId] = pageInfo;
    },
    /* These three change a board that is known. */
    setBoardMaxPage: pageSetter('boardMaxPage'),
    setBoardSyncStatus: pageSetter('boardSyncStatus'),
    setBoardPage: pageSetter('boardPage'),
  },
});

/**
 * Stays a function declaration: the store above calls it while the module loads, when a const
 * would not be initialised yet.
 */
function pageSetter<Field extends keyof BoardPageInfo>(field: Field) {
  return (state: { boardPageInfo: Record<string, BoardPageInfo> }, change: PageCommit<Field>): void => {
    const board = state.boardPageInfo[change.boardId];
    // A change for a board without an entry is dropped, as one field alone would make an
    // incomplete BoardPageInfo.
    if (board) Object.assign(board, { [field]: change[field] });
  };
}
