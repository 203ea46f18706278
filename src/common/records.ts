/** Records that travel over HTTP and IM, with their wire names. */

export type Flag = 0 | 1;

/** See `roles.ts`, also for the other meaning of 1 in a member's record. */
export type RoleCode = 0 | 1 | 2;

export interface StaffEntry {
  id: string;
  real_user_id: string;
  user_name: string;
  avatar: string;
}

export interface LessonRecord {
  id: string;
  lesson_id: string;
  class_id: string;
  room_id: string;
  app_id: string;
  real_user_id: string;
  title: string;
  class_title: string;
  /** 1 series, 2 single. */
  class_type: 1 | 2;
  img_url_compressed: string;
  shop_logo: string;
  shop_name: string;
  role: RoleCode;
  /** 0 before, 1 in, 2 after class; 3 (the last half hour before it) is made by the client. */
  lesson_state: 0 | 1 | 2 | 3;
  /** Seconds until the start. */
  before_time: number;
  start_time: string;
  stop_time: string;
  /** 0 to 4: 1, 6, 8, 12 or 16 places on the podium. */
  platform_user: 0 | 1 | 2 | 3 | 4;
  play_url: string;
  /** 1: there will never be a replay. */
  is_close_loop: Flag;
  teachers: StaffEntry[];
  assistants: StaffEntry[];
  is_show_timeline?: Flag;
}

export interface MemberRecord {
  user_id: string;
  user_name: string;
  avatar: string;
  real_user_id: string;
  /** `ListedRoles`; only the own record says 2 for an assistant. */
  role: RoleCode;
  is_assistant: Flag;
  is_online: Flag;
  enter_state: number;
  /** 1 Windows, 2 macOS, 3 Android, 4 iPhone. */
  terminal_type: 1 | 2 | 3 | 4;
  on_platform: Flag;
  platform_order: number;
  is_forbid_words: Flag;
  is_forbid_camera: Flag;
  is_forbid_microphone: Flag;
  is_forbid_board: Flag;
  on_board: Flag;
  /** 0 grid, 1 free. */
  on_board_mode: Flag;
  reward: number;
}

/** The login answer: who the user is. */
export interface UserRecord {
  token: string;
  unionid: string;
  openid: string;
  nickname: string;
  headimgurl: string;
  b_user_id: string;
  phone_number: string;
  is_teacher: Flag;
  is_bind_phone: Flag;
  is_bind_wx: Flag;
  is_set_password: Flag;
}

/** A live in the course home's list; handed whole to the public-class window. */
export interface LiveRecord {
  alive_id: string;
  app_id: string;
  user_id: string;
  title: string;
  class_title: string;
  img_url_compressed: string;
  /** 0 not started, 1 live, 2 ended. */
  state: 0 | 1 | 2;
  alive_state: 0 | 1 | 2;
  /** 1 vertical. */
  alive_mode: Flag;
  /** 1 enterprise. */
  live_type: Flag;
  /** Planned start as text, shown as it is. */
  zb_start_at: string;
  shop_logo: string;
  app_name: string;
  refer: 0 | 1 | 2;
}

/** The envelope of every HTTP answer. */
export interface Envelope<Data = unknown> {
  code: number;
  msg: string;
  data: Data;
  bizCode?: string | number;
}
