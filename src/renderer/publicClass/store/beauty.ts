import { defineStore } from 'pinia';

/** A virtual background that the teacher has uploaded. */
interface UploadedBackground {
  name: string;
  path: string;
  localPath: string | null;
}

interface BeautyState {
  /** The plug-in may be used; it was switched off after a crash. */
  advancedBeauty: boolean;
  crashDisabeFlag: boolean;
  /** It is settled whether the plug-in is used: whatever else a teacher is asked at the entry may follow. */
  adviceFinished: boolean;
  /** The stored settings are known: before that a choice would be overwritten by them. */
  beautyFinishInit: boolean;
  /** The settings are kept by the server, not by this computer. */
  abvbUserConfig: boolean;
  /** Open page of the dialog; -1 while it is closed. */
  beautyDialogState: number;
  uploadBgMap: Record<string, UploadedBackground>;
}

/** Beauty filters and virtual backgrounds. */
export const useBeautyModule = defineStore('beautyModule', {
  state: (): BeautyState => ({
    advancedBeauty: true,
    crashDisabeFlag: false,
    adviceFinished: false,
    beautyFinishInit: false,
    abvbUserConfig: false,
    beautyDialogState: -1,
    uploadBgMap: {},
  }),
  actions: {
    disabledAdvancedBeauty(isAfterCrash = false) {
      this.advancedBeauty = false;
      this.crashDisabeFlag = isAfterCrash;
    },
  },
});
