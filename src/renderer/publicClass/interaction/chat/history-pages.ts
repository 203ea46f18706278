import { ChatKind } from '@common/live-messages';
import { publicClassReport } from '@foundation/reports';
import { discussionCommands, ownLive } from '../../services/api';
import { useRoomModule } from '../../store';
import { rowOf, type ChatRow } from './chat-row';

const PAGE_SIZE = 20;
const LARGEST_PAGE_SIZE = 2000;

/** The server's words for a direction. */
const Order = { older: 0, newer: 1 } as const;

/** The server finds no page beside pictures and files. */
const UNFIT_ANCHORS: readonly number[] = [
  ChatKind.picture,
  ChatKind.file,
  ChatKind.audio,
  ChatKind.otherAudio,
  ChatKind.video,
  ChatKind.otherVideo,
];
const isAnchor = ({ state, kind }: ChatRow) => !state && !UNFIT_ANCHORS.includes(kind);

interface HistoryPage {
  msgs?: object[];
  finish?: boolean;
}

async function askPage(loadOrder: 0 | 1, comment_id: string, size: number) {
  const answer = await discussionCommands
    .getDiscussData<HistoryPage | null>({
      loadOrder,
      infoType: 2,
      comment_id,
      loadHistory: 0,
      size,
      alive_id: ownLive().alive_id,
      room_id: useRoomModule().roomInfo.group_id,
    })
    .catch((error: unknown) => {
      publicClassReport({ content: 'load_msg_fail', error });
      throw error;
    });
  const records = Array.isArray(answer?.msgs) ? answer.msgs : [];
  const rows = records.flatMap((record) => rowOf(record, false) ?? []);
  return { rows, isEnd: Boolean(answer?.finish) || records.length === 0 };
}

/** The end of the chat's history. */
export const askNewest = (size = PAGE_SIZE) => askPage(Order.newer, '', size);

/** At least a page of what is older than the given rows: what lies before the first anchor comes once more. */
export async function askOlder(given: readonly ChatRow[], pageSize = PAGE_SIZE) {
  const index = given.findIndex(isAnchor);
  const ids = new Set(given.map(({ id }) => id));
  let size = pageSize + (index < 0 ? given.length : index);
  for (;;) {
    const page = index < 0 ? await askNewest(size) : await askPage(Order.older, given[index]!.id, size);
    if (page.isEnd || size >= LARGEST_PAGE_SIZE || page.rows.some(({ id }) => !ids.has(id))) return page;
    size *= 2;
  }
}
