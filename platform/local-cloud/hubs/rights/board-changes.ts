import { isDrawing } from '../../../whiteboard/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { World } from '../../world/world';
import { liveAt, teachesIn } from './may-enter';

/** Which changes a member may make on a board: viewers of a live look on, students of a class draw. */
export function boardRightsOf(
  world: World,
  appId: string,
  classId: string,
  userId: string,
): (action: number) => boolean {
  const live = appId === PUBLIC_CLASS_APP_ID ? liveAt(world, classId) : undefined;
  if (live) return () => teachesIn(world, live, userId);
  return userId.includes('lu_') ? isDrawing : () => true;
}
