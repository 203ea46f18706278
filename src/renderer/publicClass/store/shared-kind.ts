import { useMulTeachersModule } from './mul-teachers';
import { usePublicClassStore } from './root';
import { useStatusBarModule } from './status-bar';
import { streamedModeOf } from './streamed-mode';

/** The next layout of this client keeps what viewers of a round table see, whoever shows it. */
export function keepWhatIsSeen(): void {
  const { onlineUsers, whiteboardActive } = useMulTeachersModule();
  const bar = useStatusBarModule();
  const isCourseware = usePublicClassStore().coursewareActive !== undefined;
  const mode = streamedModeOf(onlineUsers, { isCourseware, isBoard: whiteboardActive, before: bar.shared });
  bar.shared = mode === 'camera' ? undefined : mode;
}
