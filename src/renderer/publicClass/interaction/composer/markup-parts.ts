/*
 * Turns pasted markup into the parts of a draft. The markup is parsed into a document of its own
 * and walked in order, while `write` and the picture branch add to one list. Line ends are tidied
 * last, since only then is it known which texts stand first and last.
 */
import type { DraftPart } from '@foundation/chat';

const BREAKS = new Set(['BR', 'P', 'DIV', 'LI', 'TR', 'H1', 'H2', 'H3', 'BLOCKQUOTE']);
const SILENT = new Set(['STYLE', 'SCRIPT', 'TITLE', 'TEMPLATE']);
/**
 * An SVG in a `data:` address fails here, so such a picture leaves its `alt` text.
 */
const PICTURE_ADDRESS = /^(https?:|data:image\/(?!svg))/i;

/** Office programs name files of this computer; markup of any other origin could name them, too. */
const LOCAL_ADDRESS = /^file:/i;

/** Texts, line ends and pictures of pasted markup. Nothing of it is loaded or run. Local pictures have no address. */
export function partsOfMarkup(markup: string): DraftPart[] {
  const parts: DraftPart[] = [];
  function write(text: string): void {
    // Texts that follow each other grow into one part; only a picture begins a new one.
    const last = parts.at(-1);
    if (last?.kind === 'text') last.text += text;
    else parts.push({ kind: 'text', text });
  }
  function read(node: Node): void {
    // Line ends of the source are mere blanks; real ones come from `BREAKS`.
    if (node instanceof Text) write(node.data.replace(/\s+/g, ' '));
    if (!(node instanceof Element) || SILENT.has(node.tagName)) return;
    if (BREAKS.has(node.tagName)) write('\n');
    if (node.tagName === 'IMG') {
      const address = node.getAttribute('src') ?? '';
      if (PICTURE_ADDRESS.test(address)) parts.push({ kind: 'picture', address, name: '' });
      else if (LOCAL_ADDRESS.test(address)) parts.push({ kind: 'picture', address: '', name: '' });
      else write(node.getAttribute('alt') ?? '');
    }
    node.childNodes.forEach(read);
    if (BREAKS.has(node.tagName)) write('\n');
  }
  read(new DOMParser().parseFromString(markup, 'text/html').body);
  return parts.flatMap((part, index): DraftPart[] => {
    if (part.kind !== 'text') return [part];
    // Nested blocks write several ends in a row: 'two\n\n three' becomes 'two\nthree'.
    let text = part.text.replace(/\s*\n\s*/g, '\n');
    if (index === 0) text = text.trimStart();
    if (index === parts.length - 1) text = text.trimEnd();
    return text.trim() ? [{ kind: 'text', text }] : [];
  });
}

export const isLost = (part: DraftPart) => part.kind === 'picture' && !part.address;
export const hasPicture = (parts: readonly DraftPart[]) =>
  parts.some((part) => part.kind === 'picture' && !isLost(part));
