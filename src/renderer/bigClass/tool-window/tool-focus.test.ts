// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils';
import { defineComponent, h, nextTick, reactive, ref } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { awaitTool } from './chosen-tool';
import { useToolFocus } from './tool-focus';

enableAutoUnmount(afterEach);
// The announcement is told by way of timers, so a test decides with `vi.runAllTimers()` when it
// arrives.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Shared by all tests of the file, hence each one sets `asks` back to false before it mounts the
 * room: the watcher runs at once on mounting and would take an old true for a new question.
 */
const tool = reactive({ name: 'answerMachine' as const, title: 'Question', asks: false });
const ToolFrame = defineComponent(() => {
  const frame = ref<HTMLElement | null>(null);
  useToolFocus(
    frame,
    () => tool,
    () => false,
  );
  return () => h('section', { ref: frame, tabindex: -1, id: 'tool' }, [h('button', 'Close')]);
});

const isOpen = ref(true);
const Room = defineComponent(() => () => h('main', isOpen.value ? h(ToolFrame) : undefined));
const openRoom = () => mount(Room, { attachTo: document.body });

/** Something else in the page, of which one element has the focus. */
function stand(markup: string): HTMLElement {
  const room = document.body.appendChild(document.createElement('div'));
  room.innerHTML = markup;
  const focused = room.querySelector<HTMLElement>('.focused')!;
  focused.focus();
  return focused;
}
const focusedId = () => document.activeElement?.id;

test('whoever opens a tool goes on in it, and comes back when it closes', async () => {
  const opener = stand('<button class="focused"></button>');
  tool.asks = false;
  awaitTool('answerMachine');
  openRoom();
  expect(focusedId()).toBe('tool');
  isOpen.value = false;
  await nextTick();
  expect(document.activeElement).toBe(opener);
  // Nobody has called `awaitTool` for this second opening, so the tool appears without taking the
  // focus from the opener.
  isOpen.value = true;
  await nextTick();
  expect(document.activeElement).toBe(opener);
});

// The third value is the id of the element that has the focus after the question: the tool itself,
// or the element that had it before.
test.each([
  ['somebody who looks on', '<button class="focused" id="own"></button>', 'tool'],
  ['somebody who is typing', '<textarea class="focused" id="own"></textarea>', 'own'],
  [
    'somebody with a dialog before him',
    '<div aria-modal="true"><button class="focused" id="own"></button></div>',
    'own',
  ],
])('a question is told to %s, and where the focus goes then', async (_who, markup, place) => {
  stand(markup);
  tool.asks = false;
  openRoom();
  // The question comes while the tool is already open and not awaited, so only the change of
  // `asks` can move the focus.
  tool.asks = true;
  await nextTick();
  expect(focusedId()).toBe(place);
  vi.runAllTimers();
  // Holds in all three cases: whoever keeps the focus elsewhere still hears of the question.
  expect(document.querySelector('[aria-live]')?.textContent).toContain('Question');
});
