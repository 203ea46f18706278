import type { RoomInfo } from '../records';
import { ownUserId, useRoomModule } from '../store';

/** This client's user and its room; filled from the room's record at the entry. */
export interface RoomOptions {
  userId: string;
  userType: number;
  /** Room of the teachers, for sound and picture, messages and the whiteboard. */
  roomId: string;
  /** The viewers' group. */
  groupId: string;
  appId: string;
  aliveId: string;
  streamId: string;
  pushUrl: string;
  sdkInfo: { sdkAppId: number; userSig: string };
  wxAvatar: string;
  wxNickname: string;
  userTitle: string;
  isCanExceptional: number;
  isPublic: number;
  showOnWall: number;
  canRecord: number;
  isShow: number;
}

const LARGEST_ROOM = 100_000_000;
/** Rooms leave fields out, or empty. */
const numberOf = (value: unknown, usual = 0) =>
  value === '' || !Number.isFinite(Number(value ?? Number.NaN)) ? usual : Number(value);

/** A live without a room gets one number, which everything uses. */
export function roomOptionsOf(info: RoomInfo, userId: string): RoomOptions {
  const roomId = String(info.room_id ?? '').trim() || String(Math.ceil(Math.random() * LARGEST_ROOM));
  return {
    userId,
    userType: numberOf(info.user_type, 1),
    roomId,
    groupId: info.group_id,
    appId: info.app_id,
    aliveId: info.alive_id,
    streamId: numberOf(info.is_round_table_on) ? '' : info.channel_id,
    pushUrl: info.push_url,
    sdkInfo: { sdkAppId: numberOf(info.trtc_pc_sdk_app_id), userSig: info.trtc_pc_sign },
    wxAvatar: info.wx_avatar,
    wxNickname: info.wx_nickname,
    userTitle: info.user_title,
    isCanExceptional: numberOf(info.is_can_exceptional),
    isPublic: numberOf(info.is_public),
    showOnWall: numberOf(info.show_on_wall),
    canRecord: numberOf(info.can_record),
    isShow: numberOf(info.is_show, 1),
  };
}

/** The sender's name in a notice to everybody about the presenter. */
export function ownName() {
  const { wx_nickname = '', wx_avatar = '' } = useRoomModule().roomInfo;
  return { teacherId: ownUserId(), teacherName: wx_nickname, teacherImg: wx_avatar };
}
