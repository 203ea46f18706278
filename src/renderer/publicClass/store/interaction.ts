import { defineStore } from 'pinia';

interface InteractionState {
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

/** The sign-in of the live, and which of its views are open. */
export const useInteractionModule = defineStore('InteractionModule', {
  state: (): InteractionState => ({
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
