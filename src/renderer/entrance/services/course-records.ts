import type { Flag, LessonRecord, LiveRecord } from '@common/records';

export interface LessonPage {
  list: LessonRecord[];
  total: number;
  is_only_student_role: Flag;
}

export interface LivePage {
  lists: LiveRecord[];
  total: number;
}

/** A course: a series of lessons or a single one. */
export interface CourseRecord {
  id: string;
  app_id: string;
  /** 1 series, 2 single. */
  class_type: 1 | 2;
  title: string;
  summary: string;
  /** Markup written by the shop. */
  org_content: string;
  img_url_compressed: string;
  shop_logo: string;
  shop_name: string;
  class_state: number;
  lesson_count: number;
  is_exist_lesson: Flag;
  /** Of the next lesson; some lists name them the second way. */
  start_time?: string;
  stop_time?: string;
  lesson_start_at?: string;
  lesson_stop_at?: string;
  /** Of a series: lessons that run, and those that wait. */
  proceed_lesson?: LessonRecord[];
  wait_lesson?: LessonRecord[];
  /** Of a single lesson; without an `id` while there is none. */
  lesson?: LessonRecord;
}

export interface DataReport {
  /** "HH:MM:SS" */
  total_time?: string;
  qr_url: string;
  title: string;
  img_url: string;
}

export interface OtherEndAddresses {
  page_url: string;
  short_page_url: string;
  /** Picture of the mini program's code. */
  little_program: string;
  short_url: string;
}

/** Switch → asked value → whether it is on. */
export type GrayAnswer = Record<string, Record<string, Flag>>;
