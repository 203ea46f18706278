import { useMulTeachersModule, usePublicClassStore, useRoomModule } from '../../store';

/**
 * Viewers of a round table still see a whiteboard or a document whose presenter has left the stage. Nobody turns
 * its pages any more, so the host's client has to bring the faces back.
 */
export function arePagesAbandoned(): boolean {
  const { isRoundTable, isHost } = useRoomModule();
  const { onStage, boardOnStage, getActiveUsingWhiteboard, getOnStageUserIds } = useMulTeachersModule();
  if (!isRoundTable || !isHost || !onStage || !boardOnStage) return false;
  const presenter =
    usePublicClassStore().coursewareActive?.active_user_id ?? getActiveUsingWhiteboard.activeUserId;
  return !getOnStageUserIds.includes(presenter);
}
