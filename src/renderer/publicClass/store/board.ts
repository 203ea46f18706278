import { defineStore } from 'pinia';

/** The whiteboard's own stream in the audio/video room. */
export const useBoardModule = defineStore('board', {
  state: () => ({
    /** User id of that stream; null after it has left. */
    tEduBoardId: '' as string | null,
    taskId: '' as string | null,
    /** Page and arrow keys turn the board's pages. */
    isNeedGetKey: true,
  }),
  getters: {
    hasBoard: (state) => state.tEduBoardId,
  },
  actions: {
    enterRoom(userId: string) {
      this.tEduBoardId = userId;
    },
    leaveRoom() {
      this.tEduBoardId = null;
      this.taskId = null;
    },
    setTaskId(id: unknown) {
      if (typeof id !== 'string') throw new Error(`Task id is expected to be string, givin ${typeof id}`);
      this.taskId = id;
    },
  },
});
