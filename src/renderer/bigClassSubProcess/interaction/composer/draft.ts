import { ContentKinds, escapeText, type ContentItem, type OutgoingChat, type Quote } from '@classroom/chat';
import { parsedJson } from '@common/parsed-json';
import { KeptDrafts, type DraftPart } from '@foundation/chat';
import { LocalStore } from '@foundation/settings';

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

const PICTURES_KEY = 'discussionDraftPictures';
type KeptDraft = Draft & { unsent?: UnsentDraft[] };
type StoredDraft = KeptDraft & { lessonId?: string; picturesId?: string };
interface StoredPictures {
  id: string;
  addresses: string[];
}

const lessonId = () => LocalStore.getRecord<{ id: string }>('bigClass')?.id;
const drafts = new KeptDrafts<StoredDraft>('discussionDraft', (draft) => draft.lessonId === lessonId());

/** As this window has stored them last. There is room for one draft's pictures: those of another stay until then. */
let pictures: StoredPictures | undefined;

function storePictures(addresses: string[]): void {
  const stored = pictures?.addresses ?? [];
  if (stored.length === addresses.length && addresses.every((one, at) => one === stored[at])) return;
  pictures = { id: crypto.randomUUID(), addresses };
  try {
    if (addresses.length > 0) localStorage.setItem(PICTURES_KEY, JSON.stringify(pictures));
    else localStorage.removeItem(PICTURES_KEY);
  } catch {
    // The storage is full: the words are kept without them.
    localStorage.removeItem(PICTURES_KEY);
  }
}

/**
 * Kept over the end of the window. Pictures are stored apart: writing them takes too long for each letter that
 * is typed. After a crash older ones may stand there, so the draft names those that it means.
 */
export function storeDraft({ parts, quote, unsent = [] }: KeptDraft): void {
  const all = [...unsent.flatMap((draft) => draft.parts), ...parts];
  storePictures(all.flatMap((part) => (part.kind === 'picture' ? part.address : [])));
  const wordsOf = (from: readonly DraftPart[]) =>
    from.map((part) => (part.kind === 'picture' ? { ...part, address: '' } : part));
  const draft: StoredDraft = {
    lessonId: lessonId(),
    picturesId: pictures?.id,
    parts: wordsOf(parts),
    quote,
    unsent: unsent.map((one) => ({ ...one, parts: wordsOf(one.parts) })),
  };
  drafts.keep(all.length > 0 || quote ? draft : undefined);
}

export function storedDraft(): KeptDraft | undefined {
  const draft = drafts.own();
  if (!Array.isArray(draft?.parts)) return undefined;
  const { id, addresses: stored } = parsedJson<StoredPictures>(localStorage.getItem(PICTURES_KEY)) ?? {};
  const addresses = id === draft.picturesId && Array.isArray(stored) ? [...stored] : [];
  const withPictures = (words: readonly DraftPart[]) =>
    words.flatMap((part) => {
      if (part.kind !== 'picture') return part;
      const address = addresses.shift();
      return address ? { ...part, address } : [];
    });
  const unsent = (draft.unsent ?? []).map((one) => ({ ...one, parts: withPictures(one.parts) }));
  return { parts: withPictures(draft.parts), quote: draft.quote, unsent };
}
