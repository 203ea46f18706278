/*
 * Ends the device test: the answers are logged with the latest network statistics, the lesson is
 * remembered as tested and the test is hidden.
 */
import { useRootStore } from '@classroom/store';
import type { Answers } from '@foundation/devices/test/test-pages';
import { useClassroom } from '../../page';
import { ownSending } from './own-member';
import { rememberTested } from './tested-lessons';

/** Reports what the user answered; the lesson counts as tested. */
export function useDeviceTest() {
  const { services, ipc } = useClassroom();
  const { quorvoTrtc, log, lesson } = services;
  const root = useRootStore();

  return function finish({ speaker: loudspeaker, camera, microphone }: Answers): void {
    const network = quorvoTrtc.getRecentStatistics() ?? {};
    // Not awaited: a report that fails leaves a warning, and the test closes all the same.
    log.checkResult({ loudspeaker, camera, microphone, network }).catch((error: unknown) => {
      ipc.consoleLog(`The result of the device test was not reported: ${String(error)}`, 'warn');
    });
    rememberTested(lesson.getLessonData('lessonId').lessonId);
    // On the podium the local audio has to go on for the class.
    if (!ownSending().isOnAir) quorvoTrtc.stopLocalAudio();
    root.commit('IS_SHOW_DEVICE_TEST', false);
  };
}
