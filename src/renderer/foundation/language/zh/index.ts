/*
 * Merges the Chinese texts of the areas into one table, from which the types of keys and of the
 * English table derive. `mergeAreas` copies the areas in the order given here, so a key that
 * stands in two of them takes the later text.
 */
import { mergeAreas } from '../merge-areas';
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
import liveGuide from './live-guide';
import liveRoom from './live-room';
import liveSettings from './live-settings';
import liveStage from './live-stage';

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

/**
 * Inferred from the merged areas: a key added to one becomes a valid `TextKey`, and the English
 * table doesn't compile without it.
 */
export type Texts = typeof zh;

export default zh;
