import type { TimerState } from '@common/class-tools';
import type { Flag, MemberRecord } from '@common/records';

export type Right = Extract<keyof MemberRecord, `is_forbid_${string}`>;

/** Persistent state of a big class; reloaded pages restore themselves from it. */

export interface Member extends MemberRecord {
  unionid: string;
  /** Place on the board in free mode, JSON text. */
  drag_data: string;
  /** When rights were taken. */
  forbidden_at?: Partial<Record<Right, number>>;
}

export interface BoardPages {
  max_page_no: number;
  is_sync_wb: Flag;
  /** Page by member. */
  pages: Record<string, number>;
}

export interface OpenTool {
  tools_type: number;
  state: number;
  unique_key: string;
  operate_user_id: string;
  continue_time: number;
  should_respond_count: number;
  started_at: number;
  /** Responder: who was first. */
  winner?: { lesson_user_id: string; username: string };
  /** Random select: who could be and who was chosen. */
  candidates?: { userId: string }[];
  chosen?: { userId: string };
}

export interface LessonTimer {
  timer_id: string;
  state: TimerState;
  init_time: number;
  /** Seconds left at `since`. */
  remainder: number;
  since: number;
}

export interface Question {
  question_id: string;
  question_type: number;
  question_item: string[];
  right_answer: string[];
  online_user_ids: string[];
  left_time: number;
  started_at: number;
  answers: { user_id: string; answer: string[]; is_right: number; time_used: number }[];
  is_finished: Flag;
}

export interface SignIn {
  unique_key: string;
  created_at: number;
  operate_user_id: string;
  continue_time: number;
  /** Member ids in the order in which they signed. */
  signed: string[];
}

export interface ChatRow {
  id: string;
  member_id: string;
  revoked?: boolean;
  nick: string;
  avatar: string;
  content: string;
  src_msg_id: string;
  src_msg_content: string;
  src_user_name: string;
  src_user_id: string;
}

export interface Room {
  members: Record<string, Member>;
  global_forbid_words: Flag;
  global_forbid_microphone: Flag;
  global_forbid_board: Flag;
  global_update_nickname: Flag;
  is_hidden_video: Flag;
  /** How often the class can still be prolonged. */
  delays_left: number;
  /** The teaching side declined a longer class. */
  ends_on_time: boolean;
  recording: 'none' | 'running' | 'paused' | 'stopped';
  board: Record<string, BoardPages>;
  tools: OpenTool[];
  toolCache: Record<string, string>;
  timer?: LessonTimer;
  question?: Question;
  signIns: SignIn[];
  carousel?: { is_start: number; type: number; each_time: number };
  sharer: string;
  multiShare: Record<string, string>;
  chat: ChatRow[];
  /** Ids of the rewards that are counted: a request may come twice. */
  rewardChanges?: string[];
}
