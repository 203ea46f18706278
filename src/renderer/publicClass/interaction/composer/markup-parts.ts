import type { DraftPart } from '@foundation/chat';

const BREAKS = new Set(['BR', 'P', 'DIV', 'LI', 'TR', 'H1', 'H2', 'H3', 'BLOCKQUOTE']);
const SILENT = new Set(['STYLE', 'SCRIPT', 'TITLE', 'TEMPLATE']);
const PICTURE_ADDRESS = /^(https?:|data:image\/(?!svg))/i;

/** Texts, line ends and pictures of pasted markup. Nothing of it is loaded or run. */
export function partsOfMarkup(markup: string): DraftPart[] {
  const parts: DraftPart[] = [];
  function write(text: string): void {
    const last = parts.at(-1);
    if (last?.kind === 'text') last.text += text;
    else parts.push({ kind: 'text', text });
  }
  function read(node: Node): void {
    if (node instanceof Text) write(node.data.replace(/\s+/g, ' '));
    if (!(node instanceof Element) || SILENT.has(node.tagName)) return;
    if (node.tagName === 'IMG') {
      const address = node.getAttribute('src') ?? '';
      if (PICTURE_ADDRESS.test(address)) parts.push({ kind: 'picture', address, name: '' });
      else write(node.getAttribute('alt') ?? '');
    }
    node.childNodes.forEach(read);
    if (BREAKS.has(node.tagName)) write('\n');
  }
  read(new DOMParser().parseFromString(markup, 'text/html').body);
  const isText = (part: DraftPart) => part.kind !== 'text' || part.text.trim();
  return parts.filter(isText);
}

export const hasPicture = (parts: readonly DraftPart[]) => parts.some(({ kind }) => kind === 'picture');
