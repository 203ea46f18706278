/*
 * Two fixed tours of the classroom page, one for the teaching side and one for students. Each step
 * ties an area of the page, given as an id selector, to a message key, a direction for the tip and
 * its icons. The selectors are plain strings, so an id that is renamed in a template has to be
 * renamed here too.
 */
import type { GuideStep } from '@foundation/ui';

export const TEACHER_STEPS: readonly GuideStep[] = [
  { area: '#live-head', msg: 'c_videoZoneGuide', tipsDirection: 'bottom', icons: ['video-map'] },
  { area: '#left-bar-part-1', msg: 'c_toolsGuide', tipsDirection: 'right', icons: ['share-map'] },
  {
    area: '#left-bar-part-2',
    msg: 'c_micBoardGuide',
    tipsDirection: 'right',
    icons: ['mic', 'mic-disable', 'board-enable', 'board-disable'],
  },
  {
    area: '#right-bar-part-1',
    msg: 'c_boardBrushGuide',
    tipsDirection: 'left',
    icons: ['tool-map', 'pen', 'text'],
  },
  {
    area: '#student-list-btn',
    msg: 'c_studentManageGuide',
    tipsDirection: 'left',
    icons: ['dialogue-map', 'student-list'],
  },
  { area: '#discussion-btn', msg: 'c_chatGuide', tipsDirection: 'left', icons: ['dialogue-map', 'picture'] },
];

/**
 * Three areas also occur in the teacher's tour, but under message keys of their own; the
 * raise-hand button occurs only here.
 */
export const STUDENT_STEPS: readonly GuideStep[] = [
  { area: '#live-head', msg: 'c_stuVideoZoneGuide', tipsDirection: 'bottom', icons: ['video-map'] },
  {
    area: '#student-list-btn',
    msg: 'c_stuMemberListGuide',
    tipsDirection: 'left',
    icons: ['dialogue-map', 'student-list'],
  },
  {
    area: '#discussion-btn',
    msg: 'c_stuChatRoomGuide',
    tipsDirection: 'left',
    icons: ['dialogue-map', 'picture'],
  },
  { area: '#hand-button', msg: 'c_stuRaiseHandGuide', tipsDirection: 'top', icons: ['handsUp-map'] },
];
