import { ChatKind } from '@common/live-messages';
import { useInteractionModule, type ToolPage } from '../../../store';
import { textIn, type ChatRow } from '../chat-row';

const PAGES: Readonly<Record<number, ToolPage>> = {
  [ChatKind.vote]: 'vote',
  [ChatKind.voteEnded]: 'vote',
  [ChatKind.questionnaire]: 'questionnaire',
  [ChatKind.questionnaireEnded]: 'questionnaire',
  [ChatKind.redPacket]: 'red_packet',
  [ChatKind.lottery]: 'prize',
};

/** Opens the page of the vote, draw … that a message tells of; undefined where it leads nowhere. */
export function toolPageOf({ kind, more }: ChatRow): (() => void) | undefined {
  const page = PAGES[kind];
  const formId = textIn(more, 'form_id');
  return page && formId ? () => void (useInteractionModule().toolPages[page] = formId) : undefined;
}
