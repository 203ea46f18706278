import en from './en/live-notices';
import zh from './zh/live-notices';

const TEXTS = { zh, en };
type Key = keyof typeof zh;

/**
 * Notices that a live room's chat carries in the sender's language. Clients of both languages know them
 * by their exact text, so these texts never change. Where English has one text for two, the chat carries the later.
 */
const KEYS = new Map<string, Key>(
  (Object.keys(zh) as Key[]).flatMap((key) => [zh[key], en[key]].map((text) => [text, key] as const)),
);

export const isSystemNotice = (content: string): boolean => KEYS.has(content);

/** A notice in the reader's language; any other text as it is. */
export function noticeFor(language: keyof typeof TEXTS, content: string): string {
  const key = KEYS.get(content);
  return key ? TEXTS[language][key] : content;
}
