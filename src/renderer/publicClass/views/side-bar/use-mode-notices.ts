/*
 * Turns events about the picture into toasts, from two sources. For this teacher's own choices it
 * listens to the presentation service and watches how long a wanted picture stays unconfirmed. For
 * colleagues at a round table it listens to their messages, reloads what the message concerns and
 * then names who did it. Both parts tie their listeners to the current scope, so useModeNotices
 * has to be called during setup.
 */
import { watchDebounced } from '@vueuse/core';
import { onScopeDispose, watch } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import type { TeacherMessages } from '@common/live-messages';
import { failureText } from '@foundation/http';
import { t, type TextKey } from '@foundation/language';
import { toast, type Toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import type { Received } from '../../services/contract';
import {
  filterDaviv,
  isOwn,
  useMulTeachersModule,
  usePictureModule,
  useRoomModule,
  useStatusBarModule,
  type Choice,
} from '../../store';
import { sideBarText } from './texts';

/** By then a teacher wonders why viewers don't see his choice. */
const SLOW_MS = 4000;

const SHOWN: Record<Choice['kind'], TextKey> = {
  camera: 'l_chooseCameraMode',
  board: 'l_demonstratingDrawBoard',
  course: 'l_demonstratingCourseware',
  screen: 'l_startScreenShare',
};

/** Notices about the results of this teacher's choices, and about switches of others at a round table. */
export function useModeNotices(): void {
  followOwn();
  followOthers();
}

function followOwn(): void {
  const { presentation } = usePublicClass().services;
  const picture = usePictureModule();
  const bar = useStatusBarModule();
  let waiting: Toast | undefined;

  // Each new choice restarts the wait: one at 0 s and another at 3 s bring the notice at 7 s. If
  // the picture has arrived by then, wanted is empty and nothing shows. A notice that already
  // stands is kept, not doubled.
  watchDebounced(
    () => picture.wanted,
    (wanted) => {
      if (wanted) waiting ??= toast.info(sideBarText('viewersWait'), { stay: true });
    },
    { debounce: SLOW_MS },
  );
  // This watcher has no delay, so the notice goes as soon as nothing is awaited; the debounced one
  // would act 4 s later.
  watch(
    () => picture.wanted,
    (wanted) => {
      if (wanted) return;
      waiting?.close();
      waiting = undefined;
    },
  );
  endWithScope(
    presentation.on('shown', (choice, isNews) => {
      // A return to the camera is announced only at a round table, and there only if the choice
      // isn't quiet. The other kinds are announced whenever they are news.
      const isTold = choice.kind !== 'camera' || (useRoomModule().isRoundTable && !choice.isQuiet);
      if (isNews && isTold) toast.success(filterDaviv(t(SHOWN[choice.kind])));
    }),
    presentation.on('refused', ({ kind }, error) => {
      toast.error(failureText(error, kind === 'screen' ? t('l_failScreenCapture') : undefined));
      // The viewers still see what was shown, and so does the teacher.
      if (kind === 'camera' && bar.uiMode === 'camera') bar.uiMode = picture.seen?.kind ?? 'camera';
    }),
    presentation.on('overtaken', ({ kind, userName }) => {
      const text = t(kind === 'board' ? 'l_startedDemonstrateWhiteboard' : 'l_startedDemonstrateCourseware');
      toast.warning(`“${userName}” ${filterDaviv(text)}`);
    }),
    presentation.on('lastPage', (by) => {
      // A positive step ran past the end of the courseware; otherwise it ran past the beginning.
      toast.info(t(by > 0 ? 'l_courseLastPage' : 'l_courseFirstPage'));
    }),
  );
}

/** Other teachers have told the server themselves, and its word alone changes the own layout. */
function followOthers(): void {
  const { services, ipc } = usePublicClass();
  const { room, quorvoTim, stage } = services;
  const load = (task: Promise<unknown>) => void task.catch(ipc.logFailure);

  // Subscribes to one kind of message until the scope ends. The follow step runs before the notice
  // and can hold it back by returning false; returning nothing lets it through.
  function hear<Kind extends keyof TeacherMessages>(
    kind: Kind,
    text: TextKey,
    follow: (message: Received<TeacherMessages[Kind]>) => boolean | void = () => {},
  ): void {
    const stop = quorvoTim.on(kind, ((message: Received<TeacherMessages[Kind]>) => {
      // The teacher's own messages come back here as well and stop at this line, before anything
      // is reloaded.
      if (!useRoomModule().isRoundTable || isOwn(message.teacherId)) return;
      if (follow(message) === false) return;
      toast.warning(`“${message.teacherName}” ${filterDaviv(t(text))}`);
    }) as never);
    onScopeDispose(stop);
  }

  hear('switchToCamera', 'l_switchCameraMode', () => {
    void stage.refresh();
  });
  hear('switchToCourse', 'l_startedDemonstrateCourseware', () => {
    load(room.getCourseware());
  });
  // The board is reloaded for each such message, but the notice appears only when switchUser is
  // set.
  hear('switchBoardIndex', 'l_startedDemonstrateWhiteboard', ({ switchUser }) => {
    load(room.getUsingWhiteboard());
    return Boolean(switchUser);
  });
  hear('deleteCourseware', 'l_closedCourseware');
  hear('deleteBoard', 'l_deletedWhiteboard');
  hear('tipsScreenCapture', 'l_startedScreenSharing', () => {
    void stage.refresh();
  });
  hear('stopScreenSharing', 'l_stoppedScreenSharing', () => {
    // While this teacher's own screen is shared, a stop message brings neither a refresh nor a
    // notice.
    if (useMulTeachersModule().sharingMyScreen) return false;
    void stage.refresh();
  });
}
