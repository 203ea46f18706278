import type { TimerState } from '@common/class-tools';
import type { Flag, LessonRecord } from '@common/records';

/** The class timer as the server keeps it; it counts on while nobody looks. */
export interface LessonTimer {
  timer_id: number | string;
  /** Seconds; below 0 when the time is over. */
  remainder: number;
  state: TimerState;
  /** Seconds at the last start or reset. */
  init_time: number;
}

/** Colours or addresses of pictures; "" for the usual look. */
export interface ClassroomSkin {
  title_bg: string;
  video_bg: string;
  main_bg: string;
}

/** Switches of the shop; absent ones have their usual state. */
export interface GrayConfig {
  bclass_trtc_render_mode?: Flag;
  enable_double_stream?: Flag;
  video_resolution?: { teacher_video: Record<string, number> };
  audio_3A_conf?: Record<string, { api: string; params: unknown }>;
  is_hidden_video?: { state: Flag };
  is_member_list_export?: { state: Flag };
}

/** By the board's file id; pages count from 0. */
export interface BoardPages {
  page_info: Record<string, { max_page_no: number; is_sync_wb: Flag; u_page_no: number }>;
}

export type PlatformNumber = Pick<LessonRecord, 'platform_user'>;

/** A refused name can come inside a success: code 7 with words for the user. */
export interface NicknameAnswer {
  code?: number;
  msg?: string;
}
