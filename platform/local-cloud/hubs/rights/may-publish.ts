import type { MediaKind } from '../../../av-engine/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { World } from '../../world/world';
import { liveAt, teachesIn } from './may-enter';

export type PublishingRights = Record<MediaKind, boolean>;

const EVERYTHING: PublishingRights = { audio: true, video: true, sub: true };
const NOTHING: PublishingRights = { audio: false, video: false, sub: false };
/** State of a student's connection from which on the pictures are expected. */
const AGREED = 2;

/** What the others in an audio/video room may get from a member at this moment. */
export function mayPublish(world: World, appId: string, roomId: string, userId: string): PublishingRights {
  const live = appId === PUBLIC_CLASS_APP_ID ? liveAt(world, roomId) : undefined;
  if (!live || teachesIn(world, live, userId)) return EVERYTHING;
  const connection = live.studio?.connections[userId];
  return connection && connection.state >= AGREED ? { ...NOTHING, audio: true, video: true } : NOTHING;
}
