/*
 * Supplies the tool's messages in Chinese and English; the names in braces must be the same in
 * both languages, since values are filled in by name.
 */
import { ownTexts } from '@foundation/language';

export const answerMachineText = ownTexts({
  startFailed: { zh: '发起答题失败，请重试', en: 'The question could not be started. Please try again.' },
  endFailed: { zh: '结束答题失败，请重试', en: 'The question could not be ended. Please try again.' },
  submitFailed: { zh: '提交答案失败，请重试', en: 'Your answer was not sent. Please try again.' },
  restartFailed: { zh: '操作失败，请重试', en: 'That did not work. Please try again.' },
  answered: { zh: '已答 {count}/{all}', en: '{count}/{all} answered' },
  addOption: { zh: '增加选项', en: 'Add an option' },
  inBrackets: { zh: '（{words}）', en: ' ({words})' },
  removeOption: { zh: '减少选项', en: 'Remove an option' },
});
