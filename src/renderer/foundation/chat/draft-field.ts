/** What is being written, piece by piece. */
export type DraftPart =
  | { kind: 'text'; text: string }
  | { kind: 'mention'; userId: string; name: string }
  /** `address` holds the picture itself. */
  | { kind: 'picture'; address: string; name: string };

/** What stands between an "@" and the caret. */
export interface MentionQuery {
  words: string;
  range: Range;
}

/** An editable element whose text can hold mentions and pictures. */
export class DraftField {
  constructor(private readonly element: HTMLElement) {}

  read(): DraftPart[] {
    const parts: DraftPart[] = [];
    for (const node of this.element.childNodes) {
      const part = partOf(node);
      const last = parts.at(-1);
      if (part.kind === 'text' && last?.kind === 'text') last.text += part.text;
      else if (part.kind !== 'text' || part.text) parts.push(part);
    }
    // The browser leaves a line end in a field that was emptied.
    const isEmpty = parts.every((part) => part.kind === 'text' && /^\n*$/.test(part.text));
    return isEmpty ? [] : parts;
  }

  write(parts: readonly DraftPart[]): void {
    this.element.replaceChildren(...parts.map(nodeOf));
    this.toEnd();
  }

  /** Before what has been written since, whose caret, focus and input method stay as they are. */
  giveBack(parts: readonly DraftPart[]): void {
    if (this.read().length > 0) this.element.prepend(...parts.map(nodeOf), '\n');
    else if (document.activeElement === this.element) this.write(parts);
    else this.element.replaceChildren(...parts.map(nodeOf));
  }

  /** At the caret, or at the end when the caret is elsewhere. */
  insert(...parts: DraftPart[]): void {
    this.insertNodes(parts.map(nodeOf));
  }

  /** Keeps a place at the caret, for parts that are still on their way. Deleting it gives them up. */
  reserve(): (parts: readonly DraftPart[]) => void {
    const place = document.createElement('span');
    place.contentEditable = 'false';
    place.dataset.reserved = '';
    this.insertNodes([place]);
    return (parts) => {
      if (this.element.contains(place)) place.before(...parts.map(nodeOf));
      place.remove();
    };
  }

  private insertNodes(nodes: readonly Node[]): void {
    const selection = getSelection()!;
    // Else they would stand below the line end that the browser leaves in an emptied field.
    if (this.read().length === 0) {
      for (const node of [...this.element.childNodes]) if (!isReserved(node)) node.remove();
    }
    if (!this.element.contains(selection.anchorNode)) this.toEnd();
    const range = selection.getRangeAt(0);
    range.deleteContents();
    for (const node of nodes) {
      // Its height is known only then.
      if (node instanceof Image) node.onload = () => node.scrollIntoView({ block: 'nearest' });
      range.insertNode(node);
      range.setStartAfter(node);
      range.collapse(true);
    }
    selection.removeAllRanges();
    selection.addRange(range);
    this.element.focus();
  }

  /** By the browser itself, which can then undo it. */
  insertLineEnd(): void {
    this.element.focus();
    document.execCommand('insertLineBreak');
  }

  get mentionQuery(): MentionQuery | undefined {
    const { anchorNode: node, anchorOffset: end, isCollapsed } = getSelection()!;
    if (!isCollapsed || !(node instanceof Text) || !this.element.contains(node)) return undefined;
    const words = /@([^\s@]*)$/.exec(node.data.slice(0, end))?.[1];
    if (words === undefined) return undefined;
    const range = new Range();
    range.setStart(node, end - words.length - 1);
    range.setEnd(node, end);
    return { words, range };
  }

  toEnd(): void {
    this.element.focus();
    getSelection()!.selectAllChildren(this.element);
    getSelection()!.collapseToEnd();
    this.element.scrollTop = this.element.scrollHeight;
  }
}

const isReserved = (node: Node) => node instanceof HTMLElement && 'reserved' in node.dataset;

function partOf(node: Node): DraftPart {
  if (node instanceof HTMLImageElement) return { kind: 'picture', address: node.src, name: node.alt };
  if (node instanceof HTMLElement && node.dataset.user) {
    return { kind: 'mention', userId: node.dataset.user, name: node.textContent!.slice(1) };
  }
  const text = node instanceof HTMLBRElement ? '\n' : (node.textContent ?? '');
  return { kind: 'text', text: text.replaceAll('\u00A0', ' ') };
}

function nodeOf(part: DraftPart): Node {
  if (part.kind === 'text') return document.createTextNode(part.text);
  if (part.kind === 'picture') {
    return Object.assign(new Image(), { src: part.address, alt: part.name, draggable: false });
  }
  const chip = document.createElement('span');
  chip.contentEditable = 'false';
  chip.dataset.user = part.userId;
  chip.textContent = `@${part.name}`;
  return chip;
}
