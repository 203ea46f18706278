// @vitest-environment happy-dom
import { nextTick } from 'vue';
import { expect, test, vi } from 'vitest';
import { confirm, dismissConfirm } from '@foundation/ui';
import { openClass } from '../testing/open-class';
import { useSubWindows } from './use-sub-windows';

const LIST = { name: 'bigClassMemberList', x: 760, y: 175, width: 452, height: 545 } as const;
const TALK = { name: 'bigClassInteraction', x: 464, y: 175, width: 288, height: 545 } as const;

test.each([
  { what: 'gets their place until it is closed', width: 800, padding: '', changes: ['hide', 'return'] },
  { what: 'stands beside them where it fits', width: 400, padding: '824px', changes: [] },
])('a dialog over discussion and list $what, also the next one', async ({ width, padding, changes }) => {
  Object.assign(window, { innerWidth: 1280, innerHeight: 720 });
  const { enter, shell } = openClass();
  const { leave } = enter(useSubWindows);
  const told = () =>
    shell.sent.flatMap(({ channel, values }) => {
      const [name, options] = values as [string, { type: string }];
      return channel === 'bigClassDisplayWindow' ? [`${name} ${options.type}`] : [];
    });
  const ofBoth = (types: string[]) =>
    types.flatMap((type) => [LIST, TALK].map(({ name }) => `${name} ${type}`));
  shell.receive('windowsAbove', [[LIST, TALK]]);
  for (const before of [[], changes]) {
    void confirm({ width, confirmType: 'wide' });
    await vi.waitFor(() => {
      expect(told()).toEqual(ofBoth([...before, ...changes.slice(0, 1)]));
      expect([...document.querySelectorAll<HTMLElement>('.dialog-frame')].at(-1)!.style.paddingRight).toBe(
        padding,
      );
    });
    dismissConfirm('wide');
    await vi.waitFor(() => expect(told()).toEqual(ofBoth([...before, ...changes])));
  }
  leave();
});

test('an open dialog looks for its place again when a window comes or goes', async () => {
  Object.assign(window, { innerWidth: 1280, innerHeight: 720 });
  const { enter, shell } = openClass();
  const { leave } = enter(useSubWindows);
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
