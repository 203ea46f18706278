/*
 * Turns each show_violation_tips event into a dialog with a single button. The Chinese and English
 * texts are joined by a line break, and an event with neither is dropped. Listening ends with the
 * scope in which useViolationNotice was called.
 */
import { onScopeDispose } from 'vue';
import { t } from '@foundation/language';
import { isConfirmed } from '@foundation/ui';
import { usePublicClass } from '../../page';

/** The operator warns the teachers: above whatever is open, which stays. */
export function useViolationNotice(): void {
  const { quorvoTim } = usePublicClass().services;
  onScopeDispose(
    quorvoTim.on('show_violation_tips', ({ content_zh, content_en }) => {
      const message = [content_zh, content_en].filter(Boolean).map(String).join('\n');
      if (!message) return;
      const confirmText = t('l_ISee');
      void isConfirmed({
        title: t('violation'),
        message,
        confirmText,
        cancelText: '',
        zIndex: 'initFailTip',
      });
    }),
  );
}
