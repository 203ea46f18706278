// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, test } from 'vitest';
import { usePersonalInfoModule, useScreenShareModule } from '@classroom/store';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { toast } from '@foundation/ui';
import { relayToasts } from './toast-relay';

test('toasts go to the status bar during the own share; those that stay are there after it, too', () => {
  const shell = installFakeShell();
  setActivePinia(createPinia());
  usePersonalInfoModule().initUserInfo({ user_id: 'me', role: 0 });
  relayToasts();
  // Gives whether the toast can be seen in the class window itself, not whether it was passed on.
  const show = (options = {}) => toast.error({ message: 'Failed', ...options }).visible;
  expect(show()).toBe(true);

  // The 5 is the id by which the messages to the status bar are found again below.
  shell.settings.currentWindowIds = { bigClassScreenShareStatusBar: 5 };
  useScreenShareModule().commit('updateCurrentSharingUserId', 'me');
  useScreenShareModule().commit('updateCurrentIsSharing', true);
  // The plain toast is handed over altogether; those with a button or `stay` are shown in both
  // places.
  expect([show(), show({ button: 'Try again' }), show({ stay: true })]).toEqual([false, true, true]);
  // Four toasts were raised, but the one from before the share was not passed on.
  expect(shell.sent.filter(({ to }) => to === 5)).toHaveLength(3);
});
