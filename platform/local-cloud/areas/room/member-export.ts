/*
 * Writes the members of a class into a CSV file in the local storage and answers with its address.
 * Texts follow the language of the request, and each value passes through cell, which quotes it.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { CloudServices, Routes } from '../../contract';
import { openObjects } from '../../storage/objects';
import { roleOf, type Access } from './access';

/**
 * roleOf gives the index, so the order is fixed: 0 teacher, 1 student, 2 assistant.
 */
const ROLES = { zh: ['讲师', '学员', '助教'], en: ['Teacher', 'Student', 'TA'] };
/**
 * The same order as the values in each row below.
 */
const HEAD = {
  zh: ['昵称', '身份', '是否在线', '奖励', '用户 ID'],
  en: ['Name', 'Role', 'Online', 'Rewards', 'User ID'],
};

/** A leading sign would make a spreadsheet run the text as a formula. */
const cell = (value: string | number) =>
  `"${String(value)
    .replace(/^[=+\-@\t\r]/, "'$&")
    .replaceAll('"', '""')}"`;

/** The member list as a file that the system browser can fetch once it knows the address. */
export function memberExportRoutes({ origin, dataFolder }: CloudServices, access: Access): Routes {
  const objects = openObjects(join(dataFolder, 'storage'));
  return {
    'user/qv.big_class.user.export': async (request) => {
      const caller = access.staff(request);
      const online = access.onlineIds(caller);
      const yes = request.language === 'en' ? ['No', 'Yes'] : ['否', '是'];
      const rows = Object.values(caller.room.members).map((member) => [
        member.user_name,
        ROLES[request.language][roleOf(member)]!,
        yes[online.has(member.user_id) ? 1 : 0]!,
        member.reward,
        member.real_user_id,
      ]);
      // A member named =1+1 becomes "'=1+1" in quotes, and a comma in a name stays inside its
      // column.
      const lines = [HEAD[request.language], ...rows].map((row) => row.map(cell).join(','));
      const key = `exports/${randomUUID()}.csv`;
      // The byte order mark lets spreadsheets read the Chinese texts as UTF-8. The file is
      // complete before its address goes out.
      await objects.store(key, Readable.from([`\ufeff${lines.join('\r\n')}\r\n`]));
      return { file_url: `${origin()}/local/storage/${key}` };
    },
  };
}
