import { mergeAreas } from '../mergeAreas';
import type { Texts } from '../zh';
import classroomBoard from './classroomBoard';
import classroomDevices from './classroomDevices';
import classroomLesson from './classroomLesson';
import classroomMembers from './classroomMembers';
import classroomSharing from './classroomSharing';
import classroomTools from './classroomTools';
import common from './common';
import courses from './courses';
import entrance from './entrance';
import fileDrive from './fileDrive';
import labels from './labels';
import liveAttendance from './liveAttendance';
import liveBoard from './liveBoard';
import liveChat from './liveChat';
import liveDevices from './liveDevices';
import liveGoods from './liveGoods';
import liveGuide from './liveGuide';
import liveRoom from './liveRoom';
import liveSettings from './liveSettings';
import liveStage from './liveStage';

/** English texts of every page, under the keys of the Chinese table. */
const en: Texts = mergeAreas(
  common,
  entrance,
  fileDrive,
  courses,
  classroomLesson,
  classroomDevices,
  classroomBoard,
  classroomSharing,
  classroomTools,
  classroomMembers,
  liveRoom,
  liveDevices,
  liveBoard,
  liveChat,
  liveGoods,
  liveStage,
  liveSettings,
  liveAttendance,
  liveGuide,
  labels,
);

export default en;
