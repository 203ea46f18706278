import { ownTexts } from '../language';

export const courseFileText = ownTexts({
  unreadable: { zh: '无法读取该文件', en: 'The file cannot be read' },
  empty: { zh: '文件没有内容', en: 'The file is empty' },
  andMore: { zh: '{names} 等 {all} 个文件', en: '{names} and {rest} more' },
  alsoLeftOut: { zh: '{text}，另有 {count} 个文件未上传', en: '{text}. Also left out: {count}' },
  operations: { zh: '可以对文件进行的操作', en: 'What you can do with a file' },
  pageComes: { zh: '这一页正在转换，马上就好', en: 'This page is being converted and will be here soon' },
});

const NAMED_FILES = 3;

/** The names of files for a notice, which has no room for those of a whole folder. */
export function fileNames(names: readonly string[]): string {
  const named = names.slice(0, NAMED_FILES).join(', ');
  const rest = names.length - NAMED_FILES;
  return rest > 0 ? courseFileText('andMore', { names: named, all: names.length, rest }) : named;
}
