// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, test } from 'vitest';
import { usePersonalInfoModule, useScreenShareModule } from '@classroom/store';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { toast } from '@foundation/ui';
import { relayToasts } from './toast-relay';

test('toasts go to the status bar during the own share; one with a button can be answered after it', () => {
  const shell = installFakeShell();
  setActivePinia(createPinia());
  usePersonalInfoModule().initUserInfo({ user_id: 'me', role: 0 });
  relayToasts();
  const show = (button?: string) => toast.error({ message: 'Failed', button }).visible;
  expect(show()).toBe(true);

  shell.settings.currentWindowIds = { bigClassScreenShareStatusBar: 5 };
  useScreenShareModule().commit('updateCurrentSharingUserId', 'me');
  useScreenShareModule().commit('updateCurrentIsSharing', true);
  expect([show(), show('Try again')]).toEqual([false, true]);
  expect(shell.sent.filter(({ to }) => to === 5)).toHaveLength(2);
});
