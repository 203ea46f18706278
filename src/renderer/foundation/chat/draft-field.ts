/** A piece of the message that is being written. */
export type DraftPart =
  | { kind: 'text'; text: string }
  | { kind: 'mention'; userId: string; name: string }
  /** `address` holds the picture itself. */
  | { kind: 'picture'; address: string; name: string };

/** The text between an "@" and the caret. */
export interface MentionQuery {
  words: string;
  range: Range;
}

/** A picture without an address is drawn as a broken one. */
const NOTHING = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>';

/** An editable element whose text can hold mentions and pictures. */
export class DraftField {
  constructor(private readonly element: HTMLElement) {
    // The height of a picture is known only then.
    const show = ({ target }: Event) => (target as Element).scrollIntoView({ block: 'nearest' });
    element.addEventListener('load', show, { capture: true });
  }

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
    const isEmpty = this.read().length === 0 && !this.element.querySelector('[data-reserved]');
    if (!isEmpty) this.element.prepend(...parts.map(nodeOf), '\n');
    else if (document.activeElement === this.element) this.write(parts);
    else this.element.replaceChildren(...parts.map(nodeOf));
  }

  /** At the caret, or at the end when the caret is elsewhere. */
  insert(...parts: DraftPart[]): void {
    this.insertNodes(parts.map(nodeOf));
  }

  /** Keeps a place at the caret, for parts that are still on their way. Deleting it gives them up. */
  reserve(): (parts: readonly DraftPart[]) => void {
    const id = crypto.randomUUID();
    // Behind any other element nobody could write on.
    const mark = new Image();
    mark.src = NOTHING;
    mark.dataset.reserved = id;
    this.insertNodes([mark]);
    return (parts) => {
      const place = this.element.querySelector(`[data-reserved="${id}"]`);
      place?.before(...parts.map(nodeOf));
      place?.remove();
    };
  }

  /** By the browser itself, which can then undo it: changes behind its back would make it undo others wrongly. */
  private insertNodes(nodes: readonly Node[]): void {
    if (this.element.contains(getSelection()!.anchorNode)) this.element.focus();
    else this.toEnd();
    const markup = document.createElement('div');
    markup.append(...nodes);
    const { contentEditable } = this.element;
    this.element.contentEditable = 'true';
    document.execCommand('insertHTML', false, markup.innerHTML);
    this.element.contentEditable = contentEditable;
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

function partOf(node: Node): DraftPart {
  if (node instanceof HTMLElement && node.dataset.reserved) return { kind: 'text', text: '' };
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
