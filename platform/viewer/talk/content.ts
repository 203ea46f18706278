/*
 * Turns a chat line into what is shown or read out for it. `cardOf` picks the fields of a card by
 * the line's kind, and `mediaOf` the tag and source for video and sound; both give undefined for
 * other kinds. `wordsOf` tries the card first, then text, picture and media, and ends with a
 * general sentence, so a line of unknown kind still says something.
 */
import { ChatKind } from '@common/live-messages';
import { t, type ViewerText } from '../texts';
import { VIEWER_DOCUMENTS_PATH } from '../wire';
import { plainText, type TalkLine } from './lines';
import { couponText, goodsPrice } from './prices';

/** What stands in a message that is no text. */

interface Card {
  image: string;
  title: string;
  /** A line below the title. */
  note: string;
  /** Where the document of the message is. */
  document?: string;
}

const TOOLS: Record<number, ViewerText> = {
  [ChatKind.vote]: 'vote',
  [ChatKind.voteEnded]: 'voteEnded',
  [ChatKind.questionnaire]: 'questionnaire',
  [ChatKind.questionnaireEnded]: 'questionnaireEnded',
  [ChatKind.redPacket]: 'redPacket',
  [ChatKind.lottery]: 'prize',
};

function winnerText({ winner_id, winner_name }: TalkLine['more'], viewerId: string): string {
  const name = plainText(winner_name);
  // An empty result makes `cardOf` fall back to the name of the tool.
  if (!name) return '';
  return winner_id === viewerId ? t('youWon') : t('winner', { name });
}

/** Cards come from the teaching side. */
export function cardOf({ id, kind, more }: TalkLine, viewerId: string, aliveId = ''): Card | undefined {
  const text = (name: string) => plainText(more[name]);
  switch (kind) {
    case ChatKind.goods:
      return { image: text('img_url'), title: text('title'), note: goodsPrice(more) };
    case ChatKind.card:
      return {
        image: text('img_url_compressed') || text('img_url'),
        title: text('name'),
        note: text('description'),
      };
    case ChatKind.coupon:
      return { image: '', title: text('title'), note: couponText(more) };
    case ChatKind.livePreview:
      return { image: text('img_url'), title: text('title'), note: text('zb_start_at') };
    case ChatKind.file:
      // The id is encoded to stay one part of the path: `a/b` becomes `a%2Fb`.
      return {
        image: '',
        title: text('file_name'),
        note: t('file'),
        document: `${VIEWER_DOCUMENTS_PATH}${aliveId}/${encodeURIComponent(id)}`,
      };
    default: {
      const tool = TOOLS[kind];
      // A kind that `TOOLS` doesn't list gives undefined here, which callers take as no card. A
      // draw won by this viewer has the congratulation as its note, one without a winner the
      // tool's name.
      return tool && { image: '', title: text('form_title'), note: winnerText(more, viewerId) || t(tool) };
    }
  }
}

export function mediaOf({ kind, more }: TalkLine) {
  if (kind === ChatKind.video)
    return { tag: 'video', name: t('video'), source: plainText(more.video_url) } as const;
  if (kind === ChatKind.voice || kind === ChatKind.audio)
    return { tag: 'audio', name: t('voice'), source: plainText(more.url) } as const;
  return undefined;
}

/** For those who hear the talk. */
export function wordsOf(line: TalkLine, viewerId: string): string {
  const card = cardOf(line, viewerId);
  // The note comes first, and an empty part is dropped so that no stray comma is read out.
  if (card) return [card.note, card.title].filter(Boolean).join(', ');
  return line.text || (line.picture ? t('picture') : (mediaOf(line)?.name ?? t('otherKind')));
}
