/** Enough of XML to read office files: elements, attributes, texts. */

export interface Element {
  name: string;
  attributes: Record<string, string>;
  children: Element[];
  text: string;
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

const decode = (text: string) =>
  text.replace(/&(#x[\da-f]+|#\d+|\w+);/gi, (whole, name: string) => {
    if (name[0] !== '#') return ENTITIES[name] ?? whole;
    const code = name[1]?.toLowerCase() === 'x' ? parseInt(name.slice(2), 16) : Number(name.slice(1));
    return code <= 0x10ffff ? String.fromCodePoint(code) : '';
  });

export function parseXml(source: string): Element {
  const root: Element = { name: '', attributes: {}, children: [], text: '' };
  const open = [root];
  const tokens =
    /<!--[\s\S]*?-->|<[?!][^>]*>|<\/([^\s>]+)\s*>|<([^\s/>]+)((?:"[^"]*"|'[^']*'|[^>"'])*?)(\/?)>|[^<]+/g;
  for (const [token, closed, name, rest = '', isEmpty] of source.matchAll(tokens)) {
    const parent = open.at(-1)!;
    if (name) {
      const attributes = Object.fromEntries(
        [...rest.matchAll(/([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g)].map(([, key, one, other]) => [
          key!,
          decode(one ?? other ?? ''),
        ]),
      );
      const element: Element = { name, attributes, children: [], text: '' };
      parent.children.push(element);
      if (!isEmpty) open.push(element);
    } else if (closed) {
      if (open.length > 1) open.pop();
    } else if (token[0] !== '<') {
      parent.text += decode(token);
    }
  }
  return root;
}

/** First element down a path of names. */
export function at(element: Element | undefined, ...path: string[]): Element | undefined {
  let found = element;
  for (const name of path) found = found?.children.find((child) => child.name === name);
  return found;
}

/** All elements of these names at any depth, in the order of the text. */
export function all(element: Element, ...names: string[]): Element[] {
  return element.children.flatMap((child) => [
    ...(names.includes(child.name) ? [child] : []),
    ...all(child, ...names),
  ]);
}

const escape = (text: string) =>
  text.replace(/[&<>"]/g, (character) => `&${{ '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot' }[character]};`);

/** The markup of what was read, as office files have it: an element holds texts or elements, never both. */
export function writeXml({ name, attributes, children, text }: Element): string {
  const content = children.map(writeXml).join('');
  if (!name) return `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>${content}`;
  const rest = Object.entries(attributes).map(([key, value]) => ` ${key}="${escape(value)}"`);
  return `<${name}${rest.join('')}>${escape(text)}${content}</${name}>`;
}
