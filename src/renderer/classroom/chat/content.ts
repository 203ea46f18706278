import { PICTURE_ITEM } from '@common/plain-pictures';

export { escapeText, unescapeText } from '@common/escaped-text';

/** Parts of a message that holds more than text: kinds of the items in `allContent`. */
export const ContentKinds = { TEXT: 100, PICTURE: PICTURE_ITEM } as const;

export interface ContentItem {
  type: (typeof ContentKinds)[keyof typeof ContentKinds];
  /** Escaped text; the address of a picture, a data address until it has been uploaded. */
  content: string;
  /** Of the picture's file. */
  name: string;
}

const PICTURE_MARK = '[图片]';
export const isPicture = ({ type }: Pick<ContentItem, 'type'>): boolean => type === ContentKinds.PICTURE;

/** In one text, for clients and places that show nothing else. */
export function flatText(items: readonly ContentItem[]): string {
  return items
    .map((item, index) => {
      const text = isPicture(item) ? PICTURE_MARK : item.content;
      const isLast = index === items.length - 1;
      return isLast || (!isPicture(item) && text.includes('@')) ? text : `${text}\n`;
    })
    .join('');
}

function isItem(value: unknown): value is ContentItem {
  const { type, content } = (value ?? {}) as Partial<ContentItem>;
  if (typeof content !== 'string') return false;
  if (type === ContentKinds.PICTURE) return /^(https?:\/\/|data:image\/)/i.test(content);
  return type === ContentKinds.TEXT;
}

/** Undefined for text that is no list of content, whatever else it may look like. */
function parseItems(text: string): ContentItem[] | undefined {
  if (!text.startsWith('[')) return undefined;
  try {
    const items: unknown = JSON.parse(text);
    return Array.isArray(items) && items.length > 0 && items.every(isItem) ? items : undefined;
  } catch {
    return undefined;
  }
}

/** Parts of a stored content, which is a list in JSON or plain text. */
export const itemsOf = (content: string): ContentItem[] =>
  parseItems(content) ?? [{ type: ContentKinds.TEXT, content, name: '' }];

interface Bearer {
  content: string;
  data?: { allContent?: string };
}
export const contentOf = ({ content, data }: Bearer): ContentItem[] =>
  (data?.allContent && parseItems(data.allContent)) || itemsOf(content);
