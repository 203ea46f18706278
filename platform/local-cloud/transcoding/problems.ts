/*
 * Holds the messages for each problem of a conversion, in Chinese and English, and the error that
 * carries a problem from where it is found to where it is reported. Code that gives up on a
 * document throws the error with a key of the table; problemOf turns whatever was caught back into
 * such a key. The record type demands words for each problem, so a new one doesn't compile without
 * them.
 */
import type { ConversionProblem } from '../world/model';

/** Why a document has no pages, or why they may differ from it, in the words of people who teach. */
export const PROBLEMS: Record<ConversionProblem, { zh: string; en: string }> = {
  password: {
    zh: '文件有密码，请去掉密码后重新上传',
    en: 'It has a password. Remove it and upload the file again',
  },
  damaged: { zh: '文件已损坏，或不是文档', en: 'It is damaged, or not a document' },
  empty: { zh: '文件没有内容', en: 'There is nothing in it' },
  oldFormat: {
    zh: '旧格式无法转换，请另存为 pptx、docx 或 pdf',
    en: 'Old formats can’t be converted here. Save it as pptx, docx or pdf',
  },
  tooLong: {
    zh: '超过 2000 页，请分成几个文件',
    en: 'It has more than 2000 pages. Split it into several files',
  },
  tooSlow: { zh: '内容太复杂，请另存为 pdf 后上传', en: 'It is too complex. Save it as pdf and upload that' },
  /** Of a pdf. */
  tooComplex: { zh: '内容太复杂', en: 'It is too complex' },
  unknown: { zh: '转码意外中断，请重新上传', en: 'Something went wrong. Upload the file again' },
  simplified: {
    zh: '图形和版式可能与原文件不同，pdf 则保持原样',
    en: 'Drawings and layout may differ from the file; a pdf stays as it is',
  },
  brokenPages: {
    zh: '文件已损坏，有些页无法显示；请重新导出后上传',
    en: 'It is damaged, some pages can’t be shown. Export it again and upload that',
  },
  complexPages: { zh: '有些页内容太复杂，无法显示', en: 'Some pages are too complex to be shown' },
  missingPages: {
    zh: '文件已损坏，可能缺页；请重新导出后上传',
    en: 'It is damaged, pages may be missing. Export it again and upload that',
  },
};

export const MEDIA_NOTE = {
  zh: '幻灯片中的视频和音频不会播放，请单独上传',
  en: 'Films and sounds inside the slides don’t play: upload them as files of their own',
};

/**
 * Callers should go by the problem, which is a fixed key; the message may be a library's own text
 * and falls back to the English words.
 */
export class UnreadableDocument extends Error {
  constructor(
    readonly problem: ConversionProblem,
    detail: string = PROBLEMS[problem].en,
  ) {
    super(detail);
  }
}

/**
 * Errors of other kinds, and thrown values that are no errors at all, count as unknown.
 */
export const problemOf = (error: unknown): ConversionProblem =>
  error instanceof UnreadableDocument ? error.problem : 'unknown';
