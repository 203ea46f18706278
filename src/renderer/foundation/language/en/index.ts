/*
 * Spreads the English texts of the areas into one table. Its type comes from the Chinese table, so
 * the compiler rejects this one when a key of the Chinese is absent here. Where two areas share a
 * key, the one spread later wins. The build picks each page's texts from the result by top-level
 * key, and without built pages an English document gets the whole table.
 */
import type { Texts } from '../zh';
import classroomBoard from './classroom-board';
import classroomDevices from './classroom-devices';
import classroomLesson from './classroom-lesson';
import classroomMembers from './classroom-members';
import classroomSharing from './classroom-sharing';
import classroomTools from './classroom-tools';
import common from './common';
import courses from './courses';
import entrance from './entrance';
import fileDrive from './file-drive';
import labels from './labels';
import liveAttendance from './live-attendance';
import liveBoard from './live-board';
import liveChat from './live-chat';
import liveDevices from './live-devices';
import liveGoods from './live-goods';
import liveNotices from './live-notices';
import liveRoom from './live-room';
import liveSettings from './live-settings';
import liveStage from './live-stage';

/** English texts under the keys of the Chinese table. */
const en: Texts = {
  ...classroomBoard,
  ...classroomDevices,
  ...classroomLesson,
  ...classroomMembers,
  ...classroomSharing,
  ...classroomTools,
  ...common,
  ...courses,
  ...entrance,
  ...fileDrive,
  ...labels,
  ...liveAttendance,
  ...liveBoard,
  ...liveChat,
  ...liveDevices,
  ...liveGoods,
  ...liveNotices,
  ...liveRoom,
  ...liveSettings,
  ...liveStage,
};

export default en;
