import { reactive, ref } from 'vue';
import { useRootStore } from '@classroom/store';
import { useClassroom } from '../../page';
import { useMirror } from './use-mirror';
import { ownSending } from './own-member';
import { rememberTested } from './tested-lessons';
import type { DeviceKind } from './texts';

export type TestStep = DeviceKind | 'result';
/** Whether the user said that a device works. */
export type Answers = Record<DeviceKind, boolean | null>;

const STEPS: readonly TestStep[] = ['speaker', 'camera', 'microphone', 'result'];
const NO_ANSWERS: Answers = { speaker: null, camera: null, microphone: null };

/** Speaker, camera and microphone one after the other, then what came of it. */
export function useDeviceTest() {
  const { services, ipc } = useClassroom();
  const { quorvoTrtc, log, lesson } = services;
  const root = useRootStore();
  const step = ref<TestStep>('speaker');
  const answers = reactive<Answers>({ ...NO_ANSWERS });
  useMirror();

  /** On the last page true finishes, and false begins again. */
  function answer(isFine: boolean): void {
    if (step.value === 'result') {
      if (isFine) finish();
      else restart();
      return;
    }
    answers[step.value] = isFine;
    step.value = STEPS[STEPS.indexOf(step.value) + 1]!;
  }

  function restart(): void {
    Object.assign(answers, NO_ANSWERS);
    step.value = 'speaker';
  }

  function finish(): void {
    const { speaker: loudspeaker, camera, microphone } = answers;
    const network = quorvoTrtc.getRecentStatistics() ?? {};
    log.checkResult({ loudspeaker, camera, microphone, network }).catch((error: unknown) => {
      ipc.consoleLog(`The result of the device test was not reported: ${String(error)}`, 'warn');
    });
    rememberTested(lesson.getLessonData('lessonId').lessonId);
    if (!ownSending().isOnAir) quorvoTrtc.stopLocalAudio();
    root.commit('IS_SHOW_DEVICE_TEST', false);
  }

  return { step, answers, answer };
}
