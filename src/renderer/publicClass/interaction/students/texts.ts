/*
 * Supplies the Chinese and English wording for the student lists, the switch for connection
 * applications and the notices about connections. Names in braces are filled in by the caller and
 * have to be the same in both languages.
 */
import { ownTexts } from '@foundation/language';

export const studentText = ownTexts({
  empty: { zh: '暂时没有在线学员', en: 'No students are online' },
  nobodyMuted: { zh: '没有被禁言的学员', en: 'Nobody is muted' },
  more: { zh: '管理“{name}”', en: 'Manage “{name}”' },
  aboutSwitch: { zh: '关于学员连麦', en: 'About connections with students' },
  closeQuestion: { zh: '确认关闭吗？', en: 'Close the applications?' },
  closeEffect: {
    zh: '关闭后，将忽略当前的连麦申请。',
    en: 'Those who are applying now will be ignored.',
  },
  notSwitched: {
    zh: '连麦申请开关未能切换：{reason}',
    en: 'The applications could not be switched: {reason}',
  },
  closeList: { zh: '收起连麦列表', en: 'Close the list of connections' },
  nameless: { zh: '学员', en: 'A student' },
  left: { zh: '剩余{seconds}秒', en: '{seconds} s left' },
});
