import { BigClassHttp } from '@foundation/http';
import type { RecordingConfiguration } from './recording-settings';

/** The additional user that records the class. Numbers are sent as text. */
export interface RecorderUser {
  user_id: string;
  user_sign: string;
  sdk_app_id: string;
  /** The recording is stored under this id. */
  channel_id: string;
  /** Audio/video room of the class. */
  room_id: string;
}

export interface LessonIds {
  lesson_id: string;
  app_id: string;
}

export async function getConfiguration(app_id: string): Promise<RecordingConfiguration> {
  const fields = { app_id, biz_key_set: ['share_record_conf'] };
  const answer = await BigClassHttp.post<{ share_record_conf?: RecordingConfiguration }>(
    'base/qv.big_class.get_conf',
    fields,
  );
  return answer.share_record_conf || {};
}

export const getRecorderUser = (ids: LessonIds) =>
  BigClassHttp.post<RecorderUser>('base/qv.big_class.local_user_sign', ids);
