import type { NumberText } from '../../records';
import { me, ownLive, postToShop } from './posts';

/** A document of the live's library, ready to be shown or on the way there. */
export interface LibraryFile {
  file_id: string;
  file_name: string;
  /** 1 transcoding, 2 ready, 3 transcoding failed. */
  change_to_image_state: NumberText;
  result_url: string;
  resolution: string;
  page_count: NumberText;
  /** Why it failed. */
  err_msg_zh: string;
  err_msg_en: string;
}

const COURSEWARE = 2;

const ofLive = <Answer>(command: string, fields: Record<string, unknown>) => {
  const { app_id, alive_id } = ownLive();
  return postToShop<Answer>(command, { app_id, ...me(), buz_data: { alive_id, ...fields } });
};

/** Documents that were uploaded for this live. */
export const libraryCommands = {
  files: () => ofLive<{ lists: LibraryFile[] }>('get_courseware_lists', me()),
  add: (file: { file_url: string; file_name: string; /** MB. */ file_size: number }) =>
    ofLive<Pick<LibraryFile, 'file_id' | 'change_to_image_state'>>('upload_file', {
      ...file,
      function_type: COURSEWARE,
    }),
  remove: (file_id: string) => ofLive('del_courseware_file', { file_id }),
};
