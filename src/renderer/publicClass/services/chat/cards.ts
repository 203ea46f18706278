import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import type { LiveImService } from './im-service';

/**
 * Sends goods, a coupon, a card or another live to the viewers, and tells the teacher what became of it. The
 * message's text says nothing: it only tells two of them apart.
 */
export async function sendCard(
  im: Pick<LiveImService, 'sendNormalIm'>,
  content_type: number,
  more_info: object,
): Promise<void> {
  const content = String(Date.now() + Math.round(2 ** 32 * Math.random()));
  try {
    await im.sendNormalIm({ content, content_type, more_info });
    toast.success(t('l_sendSuccess'));
  } catch {
    toast.error(t('l_sendFailed'));
  }
}
