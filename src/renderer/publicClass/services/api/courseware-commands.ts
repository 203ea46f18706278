/*
 * Keeps the server's record of the documents that are open in the room and of who shows the
 * whiteboard, and works out the thumbnail addresses of a document's pages. Records are read with
 * their page numbers as numbers. Thumbnails aren't asked of the server: they follow from the
 * file's name, its page count and the address of its own thumbnail.
 */
import { useRoomModule } from '../../store';
import { eachOf, numbersOf } from '@common/wire-numbers';
import { fileKindOf, isSlides, MaterialTypes } from '@foundation/courseware';
import { readCourseware, type CoursewareInUse } from '../../records';
import { me, postToLive } from './posts';

const MOST_COURSEWARES = 50;

/** The server's record of the teacher who shows the whiteboard. */
interface StoredWhiteboardUse {
  active: number;
  username: string;
  active_page: number;
  user_id: string;
}

const readWhiteboardUse = numbersOf<StoredWhiteboardUse>('active', 'active_page');

const courseware = <Answer = unknown>(command: string, fields: Record<string, unknown>) =>
  postToLive<Answer>(`coursewares/${command}`, fields);

/** Documents and whiteboard that are open in the room, and their presenter. */
export const coursewareCommands = {
  async list(): Promise<CoursewareInUse[]> {
    // Only the first page is asked for, so a room with more than 50 documents yields 50 at most.
    const answer = await courseware<{ data?: CoursewareInUse[] } | null>('list', {
      ...me(),
      page_size: MOST_COURSEWARES,
      page: 1,
      is_round_table: Number(useRoomModule().isRoundTable),
    });
    return eachOf(readCourseware)(answer?.data);
  },
  // Fields are named one by one, so that additions of the client such as `imgList` never reach the
  // server even if the record carries them.
  create: (record: Omit<CoursewareInUse, 'imgList' | 'active_user_id' | 'active_user_name'>) =>
    courseware('create', {
      file_id: record.file_id,
      file_name: record.file_name,
      file_type: record.file_type,
      active_page: record.active_page,
      upload_user_id: me().user_id,
      page_count: record.page_count,
      thumbnail_url: record.thumbnail_url,
      fid: record.fid,
    }),
  // Page and presenter are sent together; a caller who changes one must pass the current value of
  // the other.
  update: (
    record: Pick<CoursewareInUse, 'file_id' | 'active_page' | 'active_user_id' | 'active_user_name'>,
  ) =>
    courseware('update', {
      file_id: record.file_id,
      active_page: record.active_page,
      active_user_name: record.active_user_name,
      active_user_id: record.active_user_id,
    }),
  remove: (file_id: string) => courseware('delete', { ...me(), file_id }),
  setNoUse: (file_id: string) => courseware('set_no_use', { file_id }),
  /** A live in which nobody has shown the whiteboard yet may have no record. */
  whiteboardUse: () =>
    postToLive<StoredWhiteboardUse | null>('whiteboard/using_whiteboard').then((use) =>
      readWhiteboardUse(use ?? { active: 0, username: '', active_page: 0, user_id: '' }),
    ),
  // The user sent along is this teacher, also when `active` is 0.
  updateWhiteboardUse: (use: { active: 0 | 1; active_page: number }) =>
    postToLive('whiteboard/update_using_whiteboard', {
      ...use,
      active_user_id: me().user_id,
      active_user_name: useRoomModule().roomInfo.wx_nickname,
    }),
};

/** Address of each page's thumbnail; none for files without pages. */
export function thumbnailsOf(file: Pick<CoursewareInUse, 'file_name' | 'page_count' | 'thumbnail_url'>) {
  const kind = fileKindOf(file.file_name ?? '');
  const pages = Math.trunc(Number(file.page_count));
  // `!(pages > 0)` also catches NaN from an unreadable count, which `pages <= 0` would let
  // through. A count of 0, another kind of file or a missing address gives an empty list too.
  if (kind?.type !== MaterialTypes.DOCUMENT || !(pages > 0) || !file.thumbnail_url) return [];
  // This part of the document's address gives way to that of the thumbnails.
  const mark = isSlides(kind) ? '/h5/index.html' : '/picture/';
  // Pages count from 1. For a file that isn't slides, "a/picture/" becomes "a/thumbnail/1.jpg" for
  // the first page. An address without the mark gets the name appended as it is, "b/" giving
  // "b/1.jpg", so it has to end with a slash to name a file in that folder.
  return Array.from({ length: pages }, (_, index) => {
    const name = `${index + 1}.jpg`;
    return file.thumbnail_url.includes(mark)
      ? file.thumbnail_url.replace(mark, () => `/thumbnail/${name}`)
      : file.thumbnail_url + name;
  });
}
