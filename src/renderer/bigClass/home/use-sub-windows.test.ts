// @vitest-environment happy-dom
import { nextTick, reactive } from 'vue';
import { expect, test, vi } from 'vitest';
import { confirm, dismissConfirm } from '@foundation/ui';
import { useScreenShareModule } from '@classroom/store';
import { openClass, OWN_ID } from '../testing/open-class';
import { useSubWindows } from './use-sub-windows';

/**
 * With a window 1280 wide, the list begins 520 from the right edge and the discussion 816. The
 * paddings expected below are these distances plus a gap of 8: 528 and 824.
 */
const LIST = { name: 'bigClassMemberList', x: 760, y: 175, width: 452, height: 545 } as const;
const TALK = { name: 'bigClassInteraction', x: 464, y: 175, width: 288, height: 545 } as const;

function enterClass() {
  Object.assign(window, { innerWidth: 1280, innerHeight: 720 });
  // Reactive, because `useSubWindows` watches `isOpen` and would miss a change to a plain object.
  const picker = reactive({ isOpen: false });
  const { enter, shell } = openClass({ services: { quorvoTrtc: { screens: { picker } } } });
  const { leave } = enter(useSubWindows);
  return { leave, shell, picker };
}

// Beside both windows 1280 - 824 = 456 pixels remain: enough for a dialog of 400, too little for
// one of 800, which has the windows put away and needs no padding.
test.each([
  { what: 'gets their place until it is closed', width: 800, padding: '', changes: [true, false] },
  { what: 'stands beside them where it fits', width: 400, padding: '824px', changes: [] },
])('a dialog over discussion and list $what, also the next one', async ({ width, padding, changes }) => {
  const { leave, shell } = enterClass();
  // The first `makeRoom` is dropped: the watcher runs immediately on entry and sends `false`
  // before any dialog exists.
  const told = () =>
    shell.sent.flatMap(({ channel, values }) => (channel === 'makeRoom' ? values : [])).slice(1);
  shell.receive('windowsAbove', [[LIST, TALK]]);
  // The windows are announced only once, before the loop. The second dialog can find them only if
  // closing the first has put them back into `windowsAbove`.
  for (const before of [[], changes]) {
    void confirm({ width, confirmType: 'wide' });
    await vi.waitFor(() => {
      expect(told()).toEqual([...before, ...changes.slice(0, 1)]);
      expect([...document.querySelectorAll<HTMLElement>('.dialog-frame')].at(-1)!.style.paddingRight).toBe(
        padding,
      );
    });
    dismissConfirm('wide');
    await vi.waitFor(() => expect(told()).toEqual([...before, ...changes]));
  }
  leave();
});

// The dialog opens with nothing above it, and then its padding must follow each new list, back to
// none when the windows are gone.
test('an open dialog looks for its place again when a window comes or goes', async () => {
  const { leave, shell } = enterClass();
  shell.receive('windowsAbove', [[]]);
  void confirm({ width: 800, confirmType: 'open' });
  await nextTick();
  const { style } = document.querySelector<HTMLElement>('.dialog-frame.open')!;
  for (const [windows, padding] of [
    [[LIST], '528px'],
    [[LIST, TALK], '824px'],
    [[], ''],
  ] as const) {
    shell.receive('windowsAbove', [windows]);
    await vi.waitFor(() => expect(style.paddingRight).toBe(padding));
  }
  dismissConfirm('open');
  leave();
});

// In a share a dialog's wish for room is ignored, but the picker's is not, so `makeRoom` must
// still follow `isOpen` both ways.
test('the browser’s picker of a screen is alone, also in a share', async () => {
  const { leave, shell, picker } = enterClass();
  useScreenShareModule().commit('setScreenSharingType', 'single');
  useScreenShareModule().commit('updateCurrentSharingUserId', OWN_ID);
  for (const isOpen of [true, false]) {
    picker.isOpen = isOpen;
    await nextTick();
    expect(shell.sent.at(-1)).toMatchObject({ channel: 'makeRoom', values: [isOpen] });
  }
  leave();
});
