// @vitest-environment happy-dom
import { nextTick, shallowRef } from 'vue';
import { expect, test } from 'vitest';
import { useRootStore } from '@classroom/store';
import { RoleConstants } from '@foundation/constants';
import { zIndexOf } from '@foundation/ui/layers';
import { openClass } from '../testing/open-class';
import { useToolWindow } from './use-tool-window';

test('what waits for an answer stands above the device test, and nothing else does', async () => {
  document.body.innerHTML = '<div id="live-body"><div id="question"></div><div id="list"></div></div>';
  // The first check needs a room that nothing covers: a newcomer's tour would raise the question
  // just as the device test does.
  localStorage.setItem('student_guidance', '1');
  const room = openClass({ role: RoleConstants.STUDENT });
  const isAnswered = shallowRef(false);
  const open = (id: string, asks?: () => boolean) =>
    room.enter(() => useToolWindow(shallowRef(document.getElementById(id)), { asks }));
  open('question', () => !isAnswered.value);
  open('list');
  // The layer is set anew by a watcher, so the style is right only after the next tick. Above
  // means higher than the guidance layer of the page.
  const isAbove = async (id: string) => {
    await nextTick();
    return Number(document.getElementById(id)!.style.zIndex) > zIndexOf('global', 'guidance')!;
  };
  expect(await isAbove('question')).toBe(false);
  useRootStore().commit('IS_SHOW_DEVICE_TEST', true);
  expect([await isAbove('question'), await isAbove('list')]).toEqual([true, false]);
  // The device test is still shown; the answer alone brings the window back to its own layer.
  isAnswered.value = true;
  expect(await isAbove('question')).toBe(false);
});
