import type { LessonRecord, LiveRecord } from '@common/records';

/** A class that runs, seen by its teacher. */
export const lessonRecord = (fields: Partial<LessonRecord> = {}): LessonRecord => ({
  id: '1001',
  lesson_id: '1001',
  class_id: '501',
  room_id: '901001',
  app_id: 'shop',
  real_user_id: 'u_t1',
  title: 'Algebra',
  class_title: 'Mathematics',
  class_type: 1,
  img_url_compressed: '',
  shop_logo: '',
  shop_name: 'Shop',
  role: 0,
  lesson_state: 1,
  before_time: 0,
  start_time: '2026-03-09 09:00:00',
  stop_time: '2026-03-09 10:00:00',
  platform_user: 1,
  play_url: '',
  is_close_loop: 0,
  teachers: [],
  assistants: [],
  ...fields,
});

/** A live that has not begun. */
export const liveRecord = (fields: Partial<LiveRecord> = {}): LiveRecord => ({
  alive_id: 'live_1',
  app_id: 'shop',
  user_id: 'u_t1',
  title: 'Open evening',
  class_title: '',
  img_url_compressed: '',
  state: 0,
  alive_state: 0,
  alive_mode: 0,
  live_type: 0,
  zb_start_at: '',
  shop_logo: '',
  app_name: 'Shop',
  refer: 0,
  ...fields,
});
