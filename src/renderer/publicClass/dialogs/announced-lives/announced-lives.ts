import { listOf } from '@common/wire-numbers';
import { discussionCommands, ownLive } from '../../services/api';

/** Another live of the same shop, which viewers of this one can be reminded of. */
export interface AnnouncedLive {
  alive_id: string;
  preview_id: string;
  title: string;
  img_url_compressed: string;
  /** As it is shown. */
  zb_start_at: string;
  subscribe_num: number | string;
}

export type LiveSource = 'announced' | 'others';

const PAGE_SIZE = 20;

/** The lives that this one announces, or those that it could announce, too. */
export async function loadLives(source: LiveSource, page_index: number) {
  const { alive_id, app_id } = ownLive();
  const fields = { page_size: PAGE_SIZE, page_index, alive_id };
  const answer = await (source === 'announced'
    ? discussionCommands.getPreviewList<LivePage | null>(fields)
    : discussionCommands.getPreviewChooseList<LivePage | null>({ ...fields, app_id }));
  return { list: listOf(answer?.list), total: Number(answer?.total) || 0 };
}

interface LivePage {
  total: number | string;
  list: AnnouncedLive[];
}
