import { eachOf, numbersOf } from '@common/wire-numbers';
import { me, ownLive, postToShop } from './posts';

/** A document of the live's library, ready to be shown or on the way there. */
export interface LibraryFile {
  file_id: string;
  file_name: string;
  /** 1 transcoding, 2 ready, 3 transcoding failed. */
  change_to_image_state: number;
  result_url: string;
  resolution: string;
  page_count: number;
  /** Of a document that is being converted. */
  pages_done?: number;
  /** Why it failed, or what its pages lack. */
  err_msg_zh: string;
  err_msg_en: string;
}

const readFile = numbersOf<LibraryFile>('change_to_image_state', 'page_count', 'pages_done');
const COURSEWARE = 2;

const ofLive = <Answer>(command: string, fields: Record<string, unknown>) => {
  const { app_id, alive_id } = ownLive();
  return postToShop<Answer>(command, { app_id, ...me(), buz_data: { alive_id, ...fields } });
};

/** Documents that were uploaded for this live. */
export const libraryCommands = {
  async files(): Promise<{ lists: LibraryFile[] }> {
    const answer = await ofLive<{ lists?: LibraryFile[] } | null>('get_courseware_lists', me());
    return { lists: eachOf(readFile)(answer?.lists) };
  },
  add: (file: { file_url: string; file_name: string; /** MB. */ file_size: number }) =>
    ofLive<Pick<LibraryFile, 'file_id' | 'change_to_image_state'>>('upload_file', {
      ...file,
      function_type: COURSEWARE,
    }).then(numbersOf('change_to_image_state')),
  remove: (file_id: string) => ofLive('del_courseware_file', { file_id }),
};
