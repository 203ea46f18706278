import en from './en';
import type { TextKey } from './translator';
import zh from './zh';

/**
 * Notices that a live room's chat carries in the sender's language. Clients of both languages know them
 * by their exact text, so these texts never change.
 */
export const SYSTEM_NOTICES = [
  'l_onWallOpen',
  'l_onWallClose',
  'l_onWallOpenTip',
  'l_onWallCloseTip',
  'l_recordClose',
  'l_recordOpen',
  'l_recordOpenTip',
  'l_recordCloseTip',
  'l_pictureOpen',
  'l_pictureClose',
  'l_pictureTip',
  'l_pictureCloseTip',
  'l_forbidTalkOpen',
  'l_forbidTalkClose',
  'l_forbidTalkOpenTip',
  'l_forbidTalkCloseTip',
  'l_meetingCloseTip',
  'l_meetingOpenTip',
] as const satisfies TextKey[];

export function isSystemNotice(content: string): boolean {
  return SYSTEM_NOTICES.some((key) => content === zh[key] || content === en[key]);
}
