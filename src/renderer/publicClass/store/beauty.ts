import { defineStore } from 'pinia';

/** A virtual background that the teacher has uploaded. */
export interface UploadedBackground {
  name: string;
  path: string;
  localPath: string | null;
}

const IDLE_PROGRESS = { active: 0, min: 0, max: 100, data: 0 };

interface BeautyState {
  /** The plug-in may be used; it was switched off after a crash. */
  advancedBeauty: boolean;
  crashDisabeFlag: boolean;
  /** It has been decided whether the plug-in starts, it has answered, its settings are applied. */
  adviceFinished: boolean;
  beautyPluginCallbackStart: boolean;
  abvbPluginInit: boolean;
  beautyFinishInit: boolean;
  /** The settings are kept by the server, not by this computer. */
  abvbUserConfig: boolean;
  /** Open page of the dialog; -1 while it is closed. */
  beautyDialogState: number;
  uploadBgMap: Record<string, UploadedBackground>;
  progressData: typeof IDLE_PROGRESS;
}

/** Beauty filters and virtual backgrounds. */
export const useBeautyModule = defineStore('beautyModule', {
  state: (): BeautyState => ({
    advancedBeauty: true,
    crashDisabeFlag: false,
    adviceFinished: false,
    beautyPluginCallbackStart: false,
    abvbPluginInit: false,
    beautyFinishInit: false,
    abvbUserConfig: false,
    beautyDialogState: -1,
    uploadBgMap: {},
    progressData: { ...IDLE_PROGRESS },
  }),
  actions: {
    disabledAdvancedBeauty(isAfterCrash = false) {
      this.advancedBeauty = false;
      this.crashDisabeFlag = isAfterCrash;
    },
    setProgressData(progress?: Partial<typeof IDLE_PROGRESS>) {
      this.progressData = progress ? { ...IDLE_PROGRESS, ...progress, active: 1 } : { ...IDLE_PROGRESS };
    },
  },
});
