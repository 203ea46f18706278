/*
 * Keeps the page positions of a room's whiteboard files: one common page, a sync flag and the page
 * each member was last at. Handlers find the caller through access, and the writing ones reach a
 * file's entry through pagesOf, which creates it on first use. The reading handler merges the
 * common values with the page of the member asked for, 0 if he has none yet.
 */
import { isOwnRoleStaff, isOwnRoleStudent } from '@common/roles';
import type { CloudRequest, Routes } from '../../contract';
import type { BoardPages } from '../../world/room-model';
import { badFields } from '../support/refusals';
import type { Caller, Access } from './access';

const LONGEST_ID = 200;
/** Beyond them only the teaching side opens more. */
const MOST_FILES = 500;

/** Which page of each whiteboard file everybody sees. */
export function boardPageRoutes(access: Access): Routes {
  const fileOf = (request: CloudRequest) => {
    const file = request.text('wb_id');
    // "in {}" catches names that every object inherits, such as "constructor": the lookup in
    // pagesOf would find the inherited value and never create an entry.
    if (!file || file in {} || file.length > LONGEST_ID)
      throw badFields('白板文件无效', 'There is no such board file');
    return file;
  };

  // firstPage counts only for a file not seen before: one whose max_page_no is 5 keeps it when 9
  // is passed.
  function pagesOf({ room }: Caller, file: string, firstPage: number): BoardPages {
    return (room.board[file] ??= { max_page_no: firstPage, is_sync_wb: 1, pages: {} });
  }

  return {
    'base/qv.big_class.get_page_info': (request) => {
      const caller = access.caller(request);
      const { user_id } = access.target(caller, request.text('user_id'));
      const info = Object.entries(caller.room.board).map(([file, { max_page_no, is_sync_wb, pages }]) => [
        file,
        { max_page_no, is_sync_wb, u_page_no: pages[user_id] ?? 0 },
      ]);
      return { page_info: Object.fromEntries(info) };
    },

    'course/qv.big_class.lesson.turn_page': (request) => {
      const caller = access.caller(request);
      const { user_id } = access.target(caller, request.text('user_id'));
      const page = request.number('page_no');
      const file = fileOf(request);
      const { board } = caller.room;
      // A student's client can be quicker than the teacher's, and knows no more files than a class has.
      if (isOwnRoleStudent(caller.role) && !board[file] && Object.keys(board).length >= MOST_FILES) return {};
      pagesOf(caller, file, page).pages[user_id] = page;
      return {};
    },

    // Students' clients report these too; what they say changes nothing.
    'course/qv.big_class.lesson.whiteboard_page': (request) => {
      const caller = access.caller(request);
      const page = request.number('page_no');
      if (isOwnRoleStaff(caller.role)) pagesOf(caller, fileOf(request), page).max_page_no = page;
      return {};
    },

    'course/qv.big_class.lesson.update_whiteboard_status': (request) => {
      const caller = access.caller(request);
      if (isOwnRoleStudent(caller.role)) return {};
      const page = request.number('t_wb_page');
      const file = pagesOf(caller, fileOf(request), page);
      file.is_sync_wb = request.text('is_sync_wb') === '1' ? 1 : 0;
      // Switching sync on takes all members to the page; switching it off leaves them where they
      // are.
      if (file.is_sync_wb) for (const id of Object.keys(caller.room.members)) file.pages[id] = page;
      return {};
    },
  };
}
