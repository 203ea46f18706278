import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { topBarText } from './texts';

/** Puts a link on the clipboard and says so. */
export async function copyLink(link: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(link);
    toast.success(t('l_copySucceed'));
  } catch {
    toast.error(topBarText('notCopied'));
  }
}
