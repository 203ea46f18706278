import { ConnectStates } from '@common/live-messages';
import type { MediaKind } from '../../../av-engine/wire';
import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../../app-ids';
import { find } from '../../world/find';
import type { Studio } from '../../world/studio-model';
import type { World } from '../../world/world';
import { studentOf, type ClassMember } from './class-members';
import { liveInRoom, teachesIn } from './may-enter';

export type Kinds = Record<MediaKind, boolean>;

/** Tracks of a member that the others in an audio/video room may get at this moment. */
export interface MediaRights {
  /** A viewer of a live, perhaps one on stage. */
  looksOn: boolean;
  toMembers: Kinds;
  toViewers: Kinds;
}

const EVERYTHING: Kinds = { audio: true, video: true, sub: true };
const NOTHING: Kinds = { audio: false, video: false, sub: false };

const kindsOfStudent = ({ member, room: { multiShare } }: ClassMember): Kinds => ({
  audio: Boolean(member.on_platform && !member.is_forbid_microphone),
  video: Boolean(member.on_platform),
  sub: multiShare.puppet_id === member.user_id,
});

/** Viewers get who is on stage and the shared screen, and nothing that teachers try out before they are live. */
function kindsForViewers(studio: Studio | undefined, userId: string): Kinds {
  if (studio?.push.state !== 1) return NOTHING;
  const isOnStage =
    Boolean(find(studio.stage, userId)) || find(studio.connections, userId)?.state === ConnectStates.linked;
  const { append_stream, append_stream_id } = studio.template;
  return { audio: isOnStage, video: isOnStage, sub: append_stream === '2' && append_stream_id === userId };
}

/** The rights of everybody in one room, as they are now. */
export function mediaRights(world: World, appId: string, roomId: string): (userId: string) => MediaRights {
  const member = (toMembers: Kinds): MediaRights => ({ looksOn: false, toMembers, toViewers: NOTHING });
  if (appId === BIG_CLASS_APP_ID) {
    return (userId) => {
      const student = studentOf(world, userId);
      return member(student ? kindsOfStudent(student) : EVERYTHING);
    };
  }
  const live = appId === PUBLIC_CLASS_APP_ID ? liveInRoom(world, roomId) : undefined;
  if (!live) return () => member(EVERYTHING);
  return (userId) => {
    const toViewers = kindsForViewers(live.studio, userId);
    if (teachesIn(world, live, userId)) return { looksOn: false, toMembers: EVERYTHING, toViewers };
    const state = find(live.studio?.connections ?? {}, userId)?.state ?? 0;
    const toMembers = state >= ConnectStates.agreed ? { ...NOTHING, audio: true, video: true } : NOTHING;
    return { looksOn: true, toMembers, toViewers };
  };
}
