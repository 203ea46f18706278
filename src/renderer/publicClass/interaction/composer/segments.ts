import type { TextKey } from '@foundation/language';
import type { DraftPart } from '@foundation/chat';

const MOST_PICTURES = 5;
export const LARGEST_PICTURE_BYTES = 10 * 1024 * 1024;
const LONGEST_TEXT = 500;

/** One message of the chat: a draft may become several. */
export type Segment = { kind: 'text'; text: string } | { kind: 'picture'; address: string };

/** Texts and pictures in the order in which they were written. */
export function segmentsOf(parts: readonly DraftPart[]): Segment[] {
  return parts.flatMap((part): Segment[] => {
    if (part.kind === 'picture') return [{ kind: 'picture', address: part.address }];
    const text = (part.kind === 'text' ? part.text : `@${part.name}`).trim();
    return text ? [{ kind: 'text', text }] : [];
  });
}

interface Purpose {
  isOnline: boolean;
  isQuestion: boolean;
  isReply: boolean;
  /** The list of questions takes answers alone. */
  needsReply: boolean;
}

/** Why the draft can't be sent as it is; the first reason counts. */
export function refusalOf(segments: readonly Segment[], purpose: Purpose): TextKey | undefined {
  const texts = segments.filter((segment) => segment.kind === 'text');
  const pictures = segments.length - texts.length;
  const length = texts.reduce((sum, { text }) => sum + text.length, 0);
  const reasons: [isSo: boolean, text: TextKey][] = [
    [!purpose.isOnline, 'l_networkErrorTextFail'],
    [pictures > MOST_PICTURES, 'l_send_pic_max_5'],
    [segments.length === 0, 'l_enterMessageSend'],
    [purpose.needsReply && !purpose.isReply, 'l_selectReply'],
    [length > LONGEST_TEXT, 'l_send_text_max_500'],
    [purpose.isReply && texts.length === 0, 'l_use_img_replay'],
    [purpose.isQuestion && pictures > 0, 'l_use_img_ask'],
  ];
  return reasons.find(([isSo]) => isSo)?.[1];
}
