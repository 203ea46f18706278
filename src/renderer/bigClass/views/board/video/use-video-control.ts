import { onScopeDispose, watch } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAuthModule, usePersonalInfoModule, useRootStore, useToolsModule } from '@classroom/store';
import { useClassroom } from '../../../page';

/** Decides who plays the board's video: before class the member who opened it, in class all teachers and assistants. */
export function useVideoControl(): void {
  const { services } = useClassroom();
  const { quorvoMsg } = services;
  const auth = useAuthModule();
  const root = useRootStore();
  const tools = useToolsModule();
  const self = usePersonalInfoModule();

  function showControls(): void {
    if (!auth.getIsMP4 || !self.selfIsStaff) return;
    const opener = tools.getVideoUsedKey;
    const isOwn = root.inClass || !opener || opener === self.getSelfUserId;
    services.quorvoBoard?.board.showVideoControl(isOwn);
  }
  // After the rights, which show the controls to the whole teaching side.
  const causes = () => [tools.getVideoUsedKey, auth.getIsMP4, auth.getOwnBoardAuth, root.inClass];
  watch(causes, showControls, { flush: 'post' });
  onScopeDispose(services.on('boardInitFinished', () => setTimeout(showControls)));

  // The shared screen takes the film's place. Only for staff it counts as captured.
  watch(
    () => auth.getIsCapture,
    (isCaptured) => isCaptured && services.quorvoBoard?.board.pauseVideo(),
  );

  /** From the class's begin on everybody sees the same. */
  function shareVideo(): void {
    const board = services.quorvoBoard?.board;
    board?.setSyncVideoStatusEnable(true);
    board?.pauseVideo();
  }
  onScopeDispose(quorvoMsg.on(`getCustomMsg-${Kinds.LESSON_STATE_MSG}`, shareVideo));
  onScopeDispose(quorvoMsg.on(`sendCustomSuccess-${Kinds.LESSON_STATE_MSG}`, shareVideo));
}
