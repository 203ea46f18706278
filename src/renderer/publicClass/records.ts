/** Records of a live, with their wire names. Servers send numbers as numbers or as texts. */

export type NumberText = number | string;

/** What the live room knows of itself and of the asking teacher. */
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
  push_state: NumberText;
  white_board: { task_id: string; push_state: NumberText; user_id: string };
  /** Who presents; empty while nobody does. */
  main_teacher: string;
  main_user_id: string;
  /** Several teachers on one stage, under a host. */
  is_round_table_on: NumberText;
  /** Empty without a host. */
  round_table_main_user_id: string;
  /** Seconds; 0 stands for 30, -1 for no limit. */
  round_table_main_invite_time: NumberText;
  round_table_main_apply_time: NumberText;
  app_version_type: NumberText;
  is_smart_campus: NumberText;
  /** 1 vertical. */
  alive_mode: NumberText;
  alive_type: NumberText;
  alive_type_state: NumberText;
  /** 0 never started, 1 started, 2 ended. */
  alive_state: NumberText;
  alive_state_num: NumberText;
  /** Seconds since 1970. */
  now_at: NumberText;
  zb_start_at: NumberText;
  view_count: number;
  is_show_view_count: NumberText;
  is_heat_on: NumberText;
  is_show_reward: NumberText;
  is_online_on: NumberText;
  current_tab: NumberText;
  reocrd_status: NumberText;
  msg_bubble_type: NumberText;
  show_on_wall: NumberText;
  can_record: NumberText;
  forbid_talk: NumberText;
  is_show: NumberText;
  /** Tools that this live offers. */
  is_prize_on: NumberText;
  is_red_packet_on: NumberText;
  is_sign_in_on: NumberText;
  is_open_vote: NumberText;
  is_open_qus: NumberText;
  user_type: NumberText;
  user_title: string;
  is_can_exceptional: NumberText;
  is_public: NumberText;
  background_image: { url: string };
  push_url: string;
  stream_url: string;
  stream_name: string;
  storage_switch: NumberText;
  oss_bucket: string;
  oss_region: string;
  oss_endpoint: string;
}

/** A stream in the room: somebody's camera, the whiteboard or a shared screen. */
export interface OnlineUser {
  user_id: string;
  user_name: string;
  avatar: string;
  /** 0 host, 1 teacher, 2 student. */
  role_type: NumberText;
  role_name?: string;
  /** One of `StreamKinds`. */
  user_type: NumberText;
  on_stage: NumberText;
  sort: number;
  camera_on: NumberText;
  mic_on: NumberText;
  can_switch_camera: NumberText;
  /** 3: a student who is linked. */
  connect_state: NumberText;
  /** 1 the student applied, 2 a teacher invited. */
  connect_type: NumberText;
}

/** A student on the way to the stage, or on it. */
export interface CoHost {
  user_id: string;
  user_name: string;
  avatar: string;
  /** 3 linked, 2 accepted and connecting, else waiting for the student. */
  connect_state: NumberText;
  connect_type: NumberText;
  /** 1 video, 2 voice. */
  connect_mode?: NumberText;
  connected_at?: string;
  agreed_at?: string;
  accepted_at?: string;
  invited_at?: string;
}

export interface Applicant {
  user_id: string;
  user_name: string;
  avatar: string;
  applied_at: string;
  /** 1 video, 2 voice. */
  connect_mode?: NumberText;
  /** Whole minutes since then; added by the client. */
  aboutTime?: number;
}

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
  /** Its id on the whiteboard. */
  fid: string;
  file_name: string;
  file_type: NumberText;
  page_count: NumberText;
  /** From 1. */
  active_page: NumberText;
  /** Empty while nobody shows it. */
  active_user_id: string;
  active_user_name: string;
  thumbnail_url: string;
  /** Address of each page's thumbnail; added by the client. */
  imgList: string[];
}

/** Who shows the whiteboard, and which page. */
export interface WhiteboardUse {
  active: NumberText;
  activePage: NumberText;
  activeUserName: string;
  activeUserId: string;
}
