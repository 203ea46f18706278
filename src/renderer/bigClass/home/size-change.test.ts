// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { BigClassIpc } from '@classroom/bridge';
import { usePersonalInfoModule, useScreenShareModule } from '@classroom/store';
import { createPage } from '@foundation/services';
import { enterView, setPageStage, type PageStage } from '@foundation/testing/page-stage';
import { useSizeChange } from './use-size-change';

let stage: PageStage;
beforeEach(() => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  stage = setPageStage();
  usePersonalInfoModule().initUserInfo({ user_id: 'lt_1', role: 0 });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function share(isSharing: boolean): Promise<void> {
  useScreenShareModule().commit('updateCurrentSharingUserId', 'lt_1');
  useScreenShareModule().commit('updateCurrentIsSharing', isSharing);
  await nextTick();
}
function resize(height: number): void {
  vi.stubGlobal('innerHeight', height);
  window.dispatchEvent(new Event('resize'));
}

test('the room shows itself only in a window of the right size', async () => {
  const page = createPage({ ipc: new BigClassIpc(), services: {} as never });
  const { value: isChanging, leave } = enterView(() => ({ value: useSizeChange() }), page);
  await share(true);
  // The window is no longer maximised, and not small yet.
  resize(810);
  expect(isChanging.value).toBe(true);
  resize(90);
  expect(isChanging.value).toBe(false);

  stage.shell.receive('sizeChanges');
  await share(false);
  expect(isChanging.value).toBe(true);
  stage.shell.receive('screen-share', [false]);
  expect(isChanging.value).toBe(false);

  await share(true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(isChanging.value).toBe(false);
  leave();
});
