import { ownTexts, t } from '@foundation/language';
import { usePublicClassStore } from './root';

const WORDS: readonly [school: string, enterprise: string][] = [
  [t('l_justHost'), t('c_teacher')],
  ['圆桌会议直播', '连麦模式'],
  ['学员', '观众'],
  ['课件', '文件'],
  ['上课', '直播'],
];

/** An enterprise live has viewers and files where a school has students and courseware. */
export function filterDaviv(text: string): string {
  if (!usePublicClassStore().isDaviv) return text;
  return WORDS.reduce((changed, [school, enterprise]) => changed.replaceAll(school, enterprise), text);
}

const wording = ownTexts({ teacher: { zh: '{role}“{name}”', en: '{role} “{name}” ' } });

/** Begins a sentence: `${teacherNamed('Ann')}${t('l_enterLive')}`. */
export const teacherNamed = (name: string) =>
  wording('teacher', { role: t(usePublicClassStore().isDaviv ? 'l_justHost' : 'c_teacher'), name });
