interface TextPart {
  text: string;
  kind: 'text' | 'link' | 'emoji';
}

const EMOJI_MARK = /\[e-\]([\da-f]{1,6})\[-e\]/gi;
const LARGEST_CODE = 0x10ffff;
const WORD = String.raw`[\w-]+`;
/** Of a path. What ends a sentence belongs to an address only when more of it follows. */
const PATH_PART = String.raw`(?:[\w\-/%=]|[.?&#+~:,;@!]+(?=[\w\-/%=]))`;
const LINK = String.raw`https?:\/\/${WORD}(?:\.${WORD})*(?::\d+)?(?:(?=[/?#])${PATH_PART}+)?`;
const PICTURE = String.raw`(?:\p{Emoji_Presentation}|\p{Extended_Pictographic}\uFE0F)`;
const EMOJI = String.raw`(?:${PICTURE}\p{Emoji_Modifier}?(?:\u200D\p{Extended_Pictographic}\uFE0F?\p{Emoji_Modifier}?)*)+`;
const EMOJIS = new RegExp(EMOJI, 'gu');
const LINKS_AND_EMOJIS = new RegExp(`${LINK}|${EMOJI}`, 'gu');

/** Other clients write emoji as marks around their code. */
const withEmoji = (text: string) =>
  text.replace(EMOJI_MARK, (mark, digits: string) => {
    const code = Number.parseInt(digits, 16);
    return code > 0 && code <= LARGEST_CODE ? String.fromCodePoint(code) : mark;
  });

/** Splits a text into words, emojis and addresses. Only the teaching side's addresses are links. */
export function partsOf(given: string, hasLinks: boolean): TextPart[] {
  const text = withEmoji(given).replace(/(\r?\n)+/g, '\n');
  const parts: TextPart[] = [];
  let end = 0;
  for (const { 0: found, index } of text.matchAll(hasLinks ? LINKS_AND_EMOJIS : EMOJIS)) {
    if (index > end) parts.push({ kind: 'text', text: text.slice(end, index) });
    parts.push({ kind: found.startsWith('http') ? 'link' : 'emoji', text: found });
    end = index + found.length;
  }
  if (end < text.length) parts.push({ kind: 'text', text: text.slice(end) });
  return parts;
}
