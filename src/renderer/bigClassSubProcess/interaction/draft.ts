/*
 * Builds the outgoing chat from the pieces of a draft and keeps one draft in the local storage. A
 * stored draft carries the id of its lesson and is handed out only while that lesson is the
 * present one. Storing a draft without parts and quote removes the old one.
 */
import { ContentKinds, escapeText, type ContentItem, type OutgoingChat, type Quote } from '@classroom/chat';
import { LocalStore } from '@foundation/settings';

/** What is being written, piece by piece. */
export type DraftPart =
  | { kind: 'text'; text: string }
  | { kind: 'mention'; userId: string; name: string }
  /** `address` holds the picture itself. */
  | { kind: 'picture'; address: string; name: string };

export interface Draft {
  parts: DraftPart[];
  quote?: Quote;
}

const textOf = (part: Exclude<DraftPart, { kind: 'picture' }>) =>
  part.kind === 'text' ? part.text : `@${part.name}`;

/** Undefined while there is nothing to send. */
export function toOutgoing({ parts, quote }: Draft): OutgoingChat | undefined {
  const allContent: ContentItem[] = [];
  let text = '';
  // Closes the text gathered so far, so that pictures keep their place: "a", a mention of Li, a
  // picture and "b" become the text "a@Li", the picture and the text "b".
  const endText = () => {
    // Blank lines at the start and white space at the end go, but the first line keeps its indent:
    // " \n  Hi \n" becomes "  Hi".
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
type StoredDraft = Draft & { lessonId?: string };

const lessonId = () => LocalStore.getRecord<{ id: string }>('bigClass')?.id;

/** Kept over the end of the window. The storage is small: when pictures don't fit, the words still do. */
export function storeDraft({ parts, quote }: Draft): void {
  const words = parts.filter(({ kind }) => kind !== 'picture');
  if (parts.length === 0 && !quote) {
    localStorage.removeItem(DRAFT_KEY);
    return;
  }
  // Tries everything first, then the words alone. Should both fail, the draft stored before stays.
  for (const kept of [parts, words]) {
    try {
      const draft: StoredDraft = { lessonId: lessonId(), parts: kept, quote };
      localStorage.setItem(DRAFT_KEY, JSON.stringify(draft));
      return;
    } catch {
      // Full.
    }
  }
}

export function storedDraft(): Draft | undefined {
  const draft = JSON.parse(localStorage.getItem(DRAFT_KEY) ?? 'null') as StoredDraft | null;
  return draft && draft.lessonId === lessonId() ? draft : undefined;
}
