import { defineStore } from 'pinia';

/** Whether page and arrow keys turn the board's pages; not while the teacher writes. */
export const useBoardModule = defineStore('board', { state: () => ({ isNeedGetKey: true }) });
