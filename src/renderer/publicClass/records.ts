import type { ConnectMode } from '@common/live-messages';
import { numbersOf } from '@common/wire-numbers';

/** Records of a live, with their wire names. What counts, switches or names a state is read as a number. */

/** The live's room, and in it the teacher who asks. */
export interface RoomInfo {
  app_id: string;
  alive_id: string;
  title: string;
  user_id: string;
  wx_nickname: string;
  wx_avatar: string;
  /** Room of the teachers: audio/video, their group, the whiteboard. */
  room_id: string;
  /** The viewers' group. */
  group_id: string;
  wy_roomid: string;
  trtc_pc_sdk_app_id: string;
  trtc_pc_sign: string;
  channel_id: string;
  /** 1 while the live is sent to its viewers. */
  push_state: number;
  white_board: { task_id: string; push_state: number; user_id: string };
  /** Id of the teacher who presents; empty while nobody does. */
  main_teacher: string;
  main_user_id: string;
  /** Several teachers on one stage, under a host. */
  is_round_table_on: number;
  /** Empty without a host. */
  round_table_main_user_id: string;
  /** Seconds; 0 stands for 30, -1 for no limit. */
  round_table_main_invite_time: number;
  round_table_main_apply_time: number;
  app_version_type: number;
  is_smart_campus: number;
  /** 1 vertical. */
  alive_mode: number;
  alive_type: number;
  alive_type_state: number;
  /** 0 never started, 1 started, 2 ended. */
  alive_state: number;
  alive_state_num: number;
  /** Seconds since 1970. */
  now_at: number;
  zb_start_at: number;
  view_count: number;
  is_show_view_count: number;
  is_heat_on: number;
  is_show_reward: number;
  is_online_on: number;
  current_tab: number;
  reocrd_status: number;
  msg_bubble_type: number;
  show_on_wall: number;
  can_record: number;
  forbid_talk: number;
  is_show: number;
  /** Tools that this live offers. */
  is_prize_on: number;
  is_red_packet_on: number;
  is_sign_in_on: number;
  is_open_vote: number;
  is_open_qus: number;
  user_type: number;
  user_title: string;
  is_can_exceptional: number;
  is_public: number;
  background_image: { url: string };
  push_url: string;
  stream_url: string;
  stream_name: string;
  storage_switch: number;
  oss_bucket: string;
  oss_region: string;
  oss_endpoint: string;
}

export const readRoom = numbersOf<RoomInfo>(
  'push_state',
  'is_round_table_on',
  'round_table_main_invite_time',
  'round_table_main_apply_time',
  'app_version_type',
  'is_smart_campus',
  'alive_mode',
  'alive_type',
  'alive_type_state',
  'alive_state',
  'alive_state_num',
  'now_at',
  'zb_start_at',
  'view_count',
  'is_show_view_count',
  'is_heat_on',
  'is_show_reward',
  'is_online_on',
  'current_tab',
  'reocrd_status',
  'msg_bubble_type',
  'show_on_wall',
  'can_record',
  'forbid_talk',
  'is_show',
  'is_prize_on',
  'is_red_packet_on',
  'is_sign_in_on',
  'is_open_vote',
  'is_open_qus',
  'user_type',
  'is_can_exceptional',
  'is_public',
  'storage_switch',
);

/** Whoever has no name goes by his id. */
const named =
  <Person extends { user_id: string; user_name: string }>(read: (person: Person) => Person) =>
  (person: Person): Person => ({ ...read(person), user_name: person.user_name || String(person.user_id) });

/** A stream in the room: somebody's camera, the whiteboard or a shared screen. */
export interface OnlineUser {
  user_id: string;
  user_name: string;
  avatar: string;
  /** One of `RoleTypes`. */
  role_type: number;
  role_name?: string;
  /** One of `StreamKinds`. */
  user_type: number;
  on_stage: number;
  sort: number;
  camera_on: number;
  mic_on: number;
  can_switch_camera: number;
  connect_state: number;
  connect_type: number;
}

export const readOnlineUser = named(
  numbersOf<OnlineUser>(
    'role_type',
    'user_type',
    'on_stage',
    'sort',
    'camera_on',
    'mic_on',
    'can_switch_camera',
    'connect_state',
    'connect_type',
  ),
);

/** A student on the way to the stage, or on it. */
export interface CoHost {
  user_id: string;
  user_name: string;
  avatar: string;
  connect_state: number;
  connect_type: number;
  connect_mode?: ConnectMode;
  connected_at?: string;
  agreed_at?: string;
  accepted_at?: string;
  invited_at?: string;
}

export const readCoHost = named(numbersOf<CoHost>('connect_state', 'connect_type', 'connect_mode'));

export interface Applicant {
  user_id: string;
  user_name: string;
  avatar: string;
  applied_at: string;
  connect_mode?: ConnectMode;
  /** Whole minutes since then; added by the client. */
  aboutTime?: number;
}

export const readApplicant = named(numbersOf<Applicant>('connect_mode'));

/** A teacher who asks to come on stage. */
export interface TeacherApplication {
  teacherId: string;
  headImage: string;
  nickName: string;
  msgType: 'request';
}

/** A document that is open in the room. */
export interface CoursewareInUse {
  file_id: string;
  /** The document's id on the whiteboard. */
  fid: string;
  file_name: string;
  file_type: number | string;
  page_count: number;
  /** From 1. */
  active_page: number;
  /** Empty while nobody shows it. */
  active_user_id: string;
  active_user_name: string;
  thumbnail_url: string;
  /** Address of each page's thumbnail; added by the client. */
  imgList: string[];
}

export const readCourseware = numbersOf<CoursewareInUse>('page_count', 'active_page');

/** The teacher who shows the whiteboard, and its page. */
export interface WhiteboardUse {
  active: number;
  activePage: number;
  activeUserName: string;
  activeUserId: string;
}
