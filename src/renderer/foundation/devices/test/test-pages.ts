import { reactive, ref } from 'vue';
import type { DeviceKind } from '../texts';

export type TestPage = DeviceKind | 'result';
/** Whether the user said that a device works. */
export type Answers = Record<DeviceKind, boolean | null>;

export interface DeviceTestTexts {
  /** The two buttons of each page. */
  answers: Record<TestPage, { no: string; yes: string }>;
  /** Advice for a device that doesn't work. */
  repair: Record<DeviceKind, readonly string[]>;
  allFine: string;
}

const PAGES: readonly TestPage[] = ['speaker', 'camera', 'microphone', 'result'];
const NO_ANSWERS: Answers = { speaker: null, camera: null, microphone: null };

/** Speaker, camera and microphone one after the other, then what came of it. */
export function useTestPages(finish: (answers: Answers) => void) {
  const page = ref<TestPage>('speaker');
  const answers = reactive<Answers>({ ...NO_ANSWERS });

  /** On the last page true finishes, and false begins again. */
  function answer(isFine: boolean): void {
    if (page.value !== 'result') {
      answers[page.value] = isFine;
      page.value = PAGES[PAGES.indexOf(page.value) + 1]!;
    } else if (isFine) {
      finish({ ...answers });
    } else {
      Object.assign(answers, NO_ANSWERS);
      page.value = 'speaker';
    }
  }

  return { page, answers, answer };
}
