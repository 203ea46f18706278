/*
 * Decides which kinds of media the others may get from a member, reading the world afresh at each
 * call, so a changed class or connection counts from the next one. In classes only students are
 * limited, in lives only viewers; everybody else may send everything.
 */
import { ConnectStates } from '@common/live-messages';
import type { MediaKind } from '../../../av-engine/wire';
import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { World } from '../../world/world';
import { studentOf, type ClassMember } from './class-members';
import { liveAt, teachesIn } from './may-enter';

export type PublishingRights = Record<MediaKind, boolean>;

const EVERYTHING: PublishingRights = { audio: true, video: true, sub: true };
const NOTHING: PublishingRights = { audio: false, video: false, sub: false };

/**
 * A student on the platform with a forbidden microphone is seen but not heard. Sub depends on
 * puppet_id alone, even off the platform.
 */
const rightsOfStudent = ({ member, room: { multiShare } }: ClassMember): PublishingRights => ({
  audio: Boolean(member.on_platform && !member.is_forbid_microphone),
  video: Boolean(member.on_platform),
  sub: multiShare.puppet_id === member.user_id,
});

/** What the others in an audio/video room may get from a member at this moment. */
export function mayPublish(world: World, appId: string, roomId: string, userId: string): PublishingRights {
  if (appId === BIG_CLASS_APP_ID) {
    const student = studentOf(world, userId);
    return student ? rightsOfStudent(student) : EVERYTHING;
  }
  const live = appId === PUBLIC_CLASS_APP_ID ? liveAt(world, roomId) : undefined;
  if (!live || teachesIn(world, live, userId)) return EVERYTHING;
  const connection = live.studio?.connections[userId];
  // Later states count as well, and sub stays closed throughout.
  return connection && connection.state >= ConnectStates.agreed
    ? { ...NOTHING, audio: true, video: true }
    : NOTHING;
}
