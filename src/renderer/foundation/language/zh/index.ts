import { mergeAreas } from '../mergeAreas';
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

/** Chinese texts of every page; the English table holds the same keys. */
const zh = mergeAreas(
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

export type Texts = typeof zh;

export default zh;
