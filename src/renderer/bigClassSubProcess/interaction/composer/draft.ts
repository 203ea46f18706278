import { ContentKinds, escapeText, type ContentItem, type OutgoingChat, type Quote } from '@classroom/chat';
import { parsedJson } from '@common/parsed-json';
import { LocalStore } from '@foundation/settings';
import type { DraftPart } from '@foundation/chat';

export interface Draft {
  parts: DraftPart[];
  quote?: Quote;
}

/** A message of which nobody has said yet that it has gone out. */
export interface UnsentDraft extends Draft {
  realId: string;
}

const textOf = (part: Exclude<DraftPart, { kind: 'picture' }>) =>
  part.kind === 'text' ? part.text : `@${part.name}`;

/** Undefined while there is nothing to send. */
export function toOutgoing({ parts, quote }: Draft): OutgoingChat | undefined {
  const allContent: ContentItem[] = [];
  let text = '';
  const endText = () => {
    const content = escapeText(text.replace(/^\s*\n|\s+$/g, ''));
    if (content) allContent.push({ type: ContentKinds.TEXT, content, name: '' });
    text = '';
  };
  for (const part of parts) {
    if (part.kind === 'picture') {
      endText();
      allContent.push({ type: ContentKinds.PICTURE, content: part.address, name: part.name });
    } else text += textOf(part);
  }
  endText();
  if (allContent.length === 0) return undefined;

  const texts = allContent.filter(({ type }) => type === ContentKinds.TEXT);
  const mentioned = parts.flatMap((part) => (part.kind === 'mention' ? part.userId : []));
  return {
    allContent,
    pureTextContent: texts.map(({ content }) => content).join('\n'),
    atUserList: [...new Set(mentioned)],
    quote,
  };
}

const DRAFT_KEY = 'discussionDraft';
const PICTURES_KEY = 'discussionDraftPictures';
type KeptDraft = Draft & { unsent?: UnsentDraft[] };
type StoredDraft = KeptDraft & { lessonId?: string };

const lessonId = () => LocalStore.getRecord<{ id: string }>('bigClass')?.id;

function store(key: string, value: object | undefined): void {
  try {
    if (value) localStorage.setItem(key, JSON.stringify(value));
    else localStorage.removeItem(key);
  } catch {
    // The storage is full: better no draft than an outdated one.
    localStorage.removeItem(key);
  }
}

/** As this window has stored them last. */
let pictures: string[] | undefined;

/**
 * Kept over the end of the window. Pictures are stored apart: writing them takes too long for each letter that
 * is typed, and when they don't fit, the words still do.
 */
export function storeDraft({ parts, quote, unsent = [] }: KeptDraft): void {
  const all = [...unsent.flatMap((draft) => draft.parts), ...parts];
  const addresses = all.flatMap((part) => (part.kind === 'picture' ? part.address : []));
  if (addresses.length !== pictures?.length || addresses.some((one, index) => one !== pictures?.[index])) {
    pictures = addresses;
    store(PICTURES_KEY, addresses.length > 0 ? addresses : undefined);
  }
  const wordsOf = (from: readonly DraftPart[]) =>
    from.map((part) => (part.kind === 'picture' ? { ...part, address: '' } : part));
  const draft: StoredDraft = {
    lessonId: lessonId(),
    parts: wordsOf(parts),
    quote,
    unsent: unsent.map((one) => ({ ...one, parts: wordsOf(one.parts) })),
  };
  store(DRAFT_KEY, all.length > 0 || quote ? draft : undefined);
}

export function storedDraft(): KeptDraft | undefined {
  const draft = parsedJson<StoredDraft>(localStorage.getItem(DRAFT_KEY));
  if (!Array.isArray(draft?.parts) || draft.lessonId !== lessonId()) return undefined;
  const stored = parsedJson<string[]>(localStorage.getItem(PICTURES_KEY));
  const addresses = Array.isArray(stored) ? stored : [];
  const withPictures = (words: readonly DraftPart[]) =>
    words.flatMap((part) => {
      if (part.kind !== 'picture') return part;
      const address = addresses.shift();
      return address ? { ...part, address } : [];
    });
  const unsent = (draft.unsent ?? []).map((one) => ({ ...one, parts: withPictures(one.parts) }));
  return { parts: withPictures(draft.parts), quote: draft.quote, unsent };
}
