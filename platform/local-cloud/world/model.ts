import type { Flag, RoleCode } from '@common/records';
import type { Room } from './room-model';
import type { Studio } from './studio-model';

/** Schema version: files of another version are renamed and not read. Times are milliseconds since 1970. */
export const MODEL_VERSION = 5;

export interface Person {
  unionid: string;
  /** The same in every shop: this platform is small. */
  real_user_id: string;
  openid: string;
  b_user_id: string;
  nickname: string;
  headimgurl: string;
  /** "" when none is bound. */
  phone: string;
  /** Salted hash, "" without one. */
  password: string;
  is_teacher: Flag;
  is_bind_wx: Flag;
  is_set_password: Flag;
  /** Of the shops' WeChat account, which reminds of lives. */
  is_following?: Flag;
  /** A browser that watches lives without an account. */
  is_guest?: Flag;
}

export interface Shop {
  app_id: string;
  name: string;
  logo: string;
  /** 170: enterprise. */
  app_version_type: number;
  /** Prizes, red packets, votes, questionnaires, a second storage and the newest beauty. */
  has_all_tools?: Flag;
}

export interface Course {
  id: string;
  app_id: string;
  /** 1 series, 2 single lesson. */
  class_type: 1 | 2;
  title: string;
  summary: string;
  /** Markup of the course page. */
  details: string;
  cover: string;
  /** Sees the course even while it has no lesson. */
  owner: string;
}

export interface Lesson {
  id: string;
  room_id: string;
  class_id: string;
  title: string;
  cover: string;
  start_at: number;
  stop_at: number;
  /** 0 before, 1 in, 2 after class. */
  state: 0 | 1 | 2;
  /** 0 until the class begins. */
  actual_start_at: number;
  /** The staff member who began or joined it; "" while the demo's timetable alone says that it runs. */
  begun_by: string;
  platform_user: 0 | 1 | 2 | 3 | 4;
  play_url: string;
  is_close_loop: Flag;
  is_open_assistant_start: Flag;
  /** 1: a live with an audience instead of a call; absent: 0. */
  live_type?: Flag;
  /** Participants, staff first; a person with two roles stands here twice. */
  people: { unionid: string; role: RoleCode }[];
  /** Made when the first member enters. */
  room?: Room;
  /** Another one each time that it is held again; at first absent. The room and its whiteboard belong to it. */
  class_no?: number;
}

export interface Live {
  alive_id: string;
  app_id: string;
  /** Teachers' group and audio/video room. */
  room_id: string;
  /** Viewers' group. */
  group_id: string;
  title: string;
  class_title: string;
  cover: string;
  /** 0 never started, 1 started, 2 ended. */
  state: 0 | 1 | 2;
  start_at: number;
  /** Time on air. */
  total_seconds: number;
  alive_mode: Flag;
  live_type: Flag;
  refer: 0 | 1 | 2;
  /** The first is the host. */
  lecturers: string[];
  is_round_table: Flag;
  /** Makes the person who enters it a lecturer. */
  invitation_key: string;
  /** Made when the first teacher enters. */
  studio?: Studio;
}

export type ConversionProblem =
  | 'password'
  | 'damaged'
  | 'empty'
  | 'oldFormat'
  | 'tooLong'
  | 'tooSlow'
  | 'tooComplex'
  | 'unknown'
  | 'simplified'
  | 'brokenPages'
  | 'complexPages'
  | 'missingPages';

export interface Material {
  id: string;
  /** The owner of the drive it lies in; "" for courseware of a lesson. */
  unionid: string;
  lesson_id: string;
  /** Courseware of a live. */
  live_id: string;
  /** The client's own upload key, "" when it sent none. */
  file_id: string;
  name: string;
  url: string;
  size_bytes: number;
  created_at: number;
  /** When its pages are there; 0: nothing to make. */
  ready_at: number;
  /** The document's pages could not be made. */
  failed: boolean;
  /** Why not, or why they may differ from the file. */
  problem?: ConversionProblem;
  /** Films or sounds stand in its slides, which its pages lack. */
  has_media?: boolean;
  page_count: number;
  /** Of a document whose pages aren't all there. */
  pages_done?: number;
  /** "1280x720" */
  resolution: string;
}

export interface Feedback {
  id: string;
  unionid: string;
  content: string;
  origin_type: string;
  created_at: number;
}

/** Beauty and background settings that the client stores on the server. */
export interface ClientSettings {
  beauty: string;
  use_background: string;
  files: { upload_time: string; img_url: string }[];
}

export interface WorldData {
  version: number;
  /** Counts up for every new record's id. */
  lastId: number;
  /** When somebody was last in a class, to the minute. Absent in data of earlier versions. */
  peopled_at?: number;
  /** Owner's `unionid` by the token's digest: the file holds no usable token. */
  sessions: Record<string, string>;
  people: Record<string, Person>;
  shops: Record<string, Shop>;
  courses: Record<string, Course>;
  lessons: Record<string, Lesson>;
  lives: Record<string, Live>;
  materials: Record<string, Material>;
  feedback: Record<string, Feedback>;
  clientSettings: Record<string, ClientSettings>;
  /** Lists that their owner has not looked at since something new came. */
  unseen: { lessons: string[]; lives: string[] };
}
