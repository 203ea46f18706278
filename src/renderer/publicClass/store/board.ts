import { defineStore } from 'pinia';

/** The whiteboard's own stream in the audio/video room. */
export const useBoardModule = defineStore('board', {
  state: () => ({
    /** User id of that stream; null after it has left. */
    tEduBoardId: '' as string | null,
    /** Page and arrow keys turn the board's pages. */
    isNeedGetKey: true,
  }),
  actions: {
    enterRoom(userId: string) {
      this.tEduBoardId = userId;
    },
    leaveRoom() {
      this.tEduBoardId = null;
    },
  },
});
