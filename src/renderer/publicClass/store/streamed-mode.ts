import { StreamKinds } from '@common/live-picture';
import type { UiMode } from '../constants/streams';
import type { OnlineUser } from '../records';

interface Shown {
  isCourseware: boolean;
  isBoard: boolean;
  /** What was shown last: the whiteboard's stream serves courseware, too. */
  before: UiMode | undefined;
}

/** What a round table shows its viewers; undefined while nobody is on stage. */
export function streamedModeOf(users: readonly OnlineUser[], shown: Shown): UiMode | undefined {
  const onStage = users.filter(({ on_stage }) => on_stage === 1);
  const shared = onStage.find(({ user_type }) => user_type !== StreamKinds.camera);
  if (!shared) return onStage.length > 0 ? 'camera' : undefined;
  if (shared.user_type === StreamKinds.screen) return 'screen';
  if (shown.isCourseware) return 'course';
  return shown.isBoard ? 'board' : shown.before;
}
