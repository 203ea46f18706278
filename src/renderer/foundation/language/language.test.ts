/*
 * Checks that the two languages' tables agree, that system notices are known by their exact
 * wording, how keys are looked up, and that a window keeps its language. The tables are first
 * flattened to dotted keys, spare texts included, so that groups compare like single texts. The
 * last test imports the language module twice, because the module fixes its language while it
 * loads.
 */
import { describe, expect, test, vi } from 'vitest';
import { installFakeShell } from '../testing/fake-shell';
import en from './en';
import spareEnglish from './en/spare';
import { isSystemNotice, noticeFor } from './system-notices';
import { translate } from './translator';
import zh from './zh';
import spareChinese from './zh/spare';

/**
 * Makes dotted keys of groups: `{ c_colors: { red: '红' } }` gives `c_colors.red`. It goes one
 * level deep, and the cast hides anything nested further.
 */
function flatten(table: object): Map<string, string> {
  const texts = new Map<string, string>();
  for (const [key, value] of Object.entries(table)) {
    if (typeof value === 'string') texts.set(key, value);
    else for (const [name, text] of Object.entries(value)) texts.set(`${key}.${name}`, text as string);
  }
  return texts;
}

/**
 * A key in both tables counts once, so a text that moves to the spare table leaves the size
 * unchanged.
 */
const chinese = new Map([...flatten(zh), ...flatten(spareChinese)]);
const english = new Map([...flatten(en), ...flatten(spareEnglish)]);

/** The tables began with so many, unused ones included; new texts may join them. */
const GIVEN_TEXTS = 1973;

describe('message tables', () => {
  test('hold the same keys, and none of the given texts is lost', () => {
    expect(chinese.size).toBeGreaterThanOrEqual(GIVEN_TEXTS);
    // Sorted, because the two languages merge their areas in different orders.
    expect([...english.keys()].sort()).toEqual([...chinese.keys()].sort());
  });

  test('hold the same placeholders', () => {
    // The `$` is part of the match, so `{x}` and `${x}` count as different. Sorting allows a
    // translation to name its placeholders in another order.
    const placeholders = (text: string) => (text.match(/\$?\{\w+\}/g) ?? []).sort();
    const different = [...chinese].filter(
      ([key, text]) => placeholders(text).join() !== placeholders(english.get(key)!).join(),
    );
    // The English text of this one names no function.
    expect(different.map(([key]) => key)).toEqual(['c_screenHelp']);
  });
});

/** The wire: other clients send and expect exactly these texts. */
test.each([
  ['开启用户上墙成功', 'Open discussion turned on'],
  ['关闭用户上墙成功', 'Open discussion turned off'],
  ['我开启了“上墙讨论”功能，大家快来参与讨论吧~', 'Open discussion turned on, join now'],
  ['我关闭了“上墙讨论”功能', 'Open discussion turned off'],
  ['关闭语音成功', 'Voice message turned off'],
  ['开启语音成功', 'Voice message turned on'],
  ['打开了用户语音发言功能，大家可以语音讨论啦~', 'Voice message turned on, join now and chat with voice'],
  ['关闭了用户语音发言功能', 'Voice message turned off'],
  ['已允许用户发送图片', 'Image message turned on'],
  ['已禁止用户发送图片', 'Image message turned off'],
  ['打开了用户发送图片功能，快去“更多”里看看吧~', 'Image message turned on, join now and chat with image'],
  ['关闭了发送图片功能', 'Image message turned off'],
  ['开启禁言成功', 'Silence mode turned on'],
  ['关闭禁言成功', 'Silence mode turned off'],
  ['开启了禁言模式', 'Silence mode turned on'],
  ['关闭了禁言模式', 'Silence mode turned off'],
  ['关闭了学员连麦申请', ' closed the connect application'],
  ['开启了学员连麦申请', ' opened the connect application'],
])('%s and %s are system notices', (chineseText, englishText) => {
  expect(isSystemNotice(chineseText)).toBe(true);
  expect(isSystemNotice(englishText)).toBe(true);
  // One added space is enough to miss, as the lookup takes the whole text.
  expect(isSystemNotice(`${englishText} `)).toBe(false);
});

// The first row has an English text that two notices share: the later one wins, so the reader gets
// the chat's sentence and not 关闭用户上墙成功.
test.each([
  ['zh', 'Open discussion turned off', '我关闭了“上墙讨论”功能'],
  ['en', '开启了学员连麦申请', ' opened the connect application'],
  ['en', '开始上课', '开始上课'],
] as const)('whoever reads in %s gets “%s” as “%s”', (language, content, text) => {
  expect(noticeFor(language, content)).toBe(text);
});

// A group such as `c_colors` is no text and comes back as its key, as does an inherited name like
// `toString`. The value `$& {x}` stays literal, because a function supplies the replacement and
// filled text isn't searched again.
test.each([
  ['c_colors.red', {}, '红'],
  ['c_colors', {}, 'c_colors'],
  ['attendance.attendedNum', { signedCount: 3 }, '已签到3人'],
  ['l_hasBeenConnected', {}, '“{x}”已连麦'],
  ['yearMonth', { year: 2024, month: 5 }, '2024年5月'],
  ['deleteAllItems', { x: '$& {x}' }, '确定删除所选的$& {x}个文件吗？'],
  ['讲师', {}, '讲师'],
  ['Dr. constructor', {}, 'Dr. constructor'],
  ['toString', {}, 'toString'],
])('looks up %s with %j', (key, values, text) => {
  expect(translate(zh, key, values)).toBe(text);
});

test('a window keeps the language of its HTML', async () => {
  const shell = installFakeShell();
  vi.resetModules();
  const { applyLanguage, t } = await import('.');
  expect(shell.settings.language).toBe('zh');
  applyLanguage('en');
  expect(shell.sent).toEqual([{ to: 0, channel: 'reboot', values: [] }]);
  // The settings now say `en`, but this import still has the language with which it was loaded.
  expect(t('confirm')).toBe('确定');

  vi.stubGlobal('document', { documentElement: { lang: 'en' } });
  vi.resetModules();
  const { ownTexts, translator } = await import('.');
  expect([translator.locale, ownTexts({ undo: { zh: '撤销', en: 'Undo' } })('undo')]).toEqual(['en', 'Undo']);
  vi.unstubAllGlobals();
});
