import { useMulTeachersModule, usePictureModule, useRoomModule, useStatusBarModule } from '../../store';

/**
 * Viewers still see what nobody shows any more. A screen whose capture broke off with its client is up to the teacher
 * who shared it. Pages whose presenter has left the stage are up to the host of a round table, elsewhere to whoever is
 * on stage: nobody turns them.
 */
export function isPictureAbandoned(): boolean {
  const { isRoundTable, isHost } = useRoomModule();
  const { onStage, sharingMyScreen, getOnStageUserIds } = useMulTeachersModule();
  const { seen, wanted } = usePictureModule();
  if (!onStage || wanted) return false;
  if (sharingMyScreen && useStatusBarModule().selectedScreenId === null) return true;
  return (isHost || !isRoundTable) && seen !== undefined && !getOnStageUserIds.includes(seen.userId);
}
