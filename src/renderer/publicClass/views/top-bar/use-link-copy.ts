import { t, type TextKey } from '@foundation/language';
import { toast } from '@foundation/ui';

/** Puts a link on the clipboard and says so. */
export async function copyLink(link: string, done: TextKey = 'l_copySucceed'): Promise<void> {
  try {
    await navigator.clipboard.writeText(link);
    toast.success(t(done));
  } catch {
    toast.error(t('l_quorvoCircleCopyFail'));
  }
}
