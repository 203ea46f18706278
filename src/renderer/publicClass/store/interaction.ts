import { defineStore } from 'pinia';

/** Dialogs of the tools menu and of the buttons beside the chat: `offers` has goods, coupons and cards in one. */
export type ToolDialog = 'offers' | 'goods' | 'coupon' | 'card' | 'announcedLives';

/** Tools that live in pages of the shop. */
export type ToolPage = 'vote' | 'questionnaire' | 'prize' | 'red_packet';

interface InteractionState {
  openTool: ToolDialog | undefined;
  /** Open ones, each with the id of the form that it shows; "" for all that are prepared. */
  toolPages: Partial<Record<ToolPage, string>>;
  /** Seconds left of the running sign-in, and its whole length. */
  signCutDown: number;
  signCutDownOrigin: number;
  signId: string;
  signedCount: number;
  signLastSelectTime: number;
  isShowSignIndexPopup: boolean;
  isShowSignHistoryPopup: boolean;
  /** The sign-in whose students the records show; "": the list of all. */
  shownSignId: string;
  /** The own entry has been shown; the bubbles of others follow. */
  comingMyselfIsEnd: boolean;
}

/** The tools of the live: which of them are open, and the sign-in. */
export const useInteractionModule = defineStore('InteractionModule', {
  state: (): InteractionState => ({
    openTool: undefined,
    toolPages: {},
    signCutDown: 0,
    signCutDownOrigin: 0,
    signId: '',
    signedCount: 0,
    signLastSelectTime: 0,
    isShowSignIndexPopup: false,
    isShowSignHistoryPopup: false,
    shownSignId: '',
    comingMyselfIsEnd: false,
  }),
});
