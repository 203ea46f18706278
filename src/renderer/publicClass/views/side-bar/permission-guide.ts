import { t } from '@foundation/language';
import { isConfirmed } from '@foundation/ui';
import { sideBarText } from './texts';

/** macOS lets the client record no screen yet. */
export function showPermissionGuide(): void {
  void isConfirmed({
    title: t('l_screenPermissionRemind'),
    message: sideBarText('screenPermission'),
    confirmText: t('c_iKnow'),
    cancelText: '',
  });
}
