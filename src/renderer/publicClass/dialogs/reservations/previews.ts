import { discussionCommands, ownLive } from '../../services/api';

/** Another live of the same shop, which viewers of this one can be reminded of. */
export interface Preview {
  alive_id: string;
  preview_id: string;
  title: string;
  img_url_compressed: string;
  /** As it is shown. */
  zb_start_at: string;
  subscribe_num: number | string;
}

export type PreviewSource = 'announced' | 'others';

const PAGE_SIZE = 20;

/** The lives that this one announces, or those that it could announce, too. */
export async function loadPreviews(source: PreviewSource, page_index: number) {
  const { alive_id, app_id } = ownLive();
  const fields = { page_size: PAGE_SIZE, page_index, alive_id };
  const answer = await (source === 'announced'
    ? discussionCommands.getPreviewList<PreviewPage>(fields)
    : discussionCommands.getPreviewChooseList<PreviewPage>({ ...fields, app_id }));
  return { list: Array.isArray(answer.list) ? answer.list : [], total: Number(answer.total) || 0 };
}

interface PreviewPage {
  total: number | string;
  list: Preview[];
}
