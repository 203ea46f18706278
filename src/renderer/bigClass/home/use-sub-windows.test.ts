// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WindowAbove } from '@common/channels';
import { confirm, dismissConfirm } from '@foundation/ui';
import { openClass } from '../testing/open-class';
import { useSubWindows } from './use-sub-windows';

const LIST = { name: 'bigClassMemberList', x: 760, y: 175, width: 452, height: 545 } as const;
const TALK = { name: 'bigClassInteraction', x: 464, y: 175, width: 288, height: 545 } as const;

test.each<{ what: string; width: number; meanwhile: WindowAbove[][]; changes: string[][] }>([
  {
    what: 'gets their place until it is closed',
    width: 800,
    meanwhile: [[]],
    changes: [
      ['bigClassMemberList hide', 'bigClassInteraction hide'],
      ['bigClassMemberList return', 'bigClassInteraction return'],
    ],
  },
  {
    what: 'leaves alone what somebody opens meanwhile',
    width: 800,
    meanwhile: [[], [TALK], []],
    changes: [['bigClassMemberList hide', 'bigClassInteraction hide'], ['bigClassMemberList return']],
  },
  { what: 'stands beside them where it fits', width: 400, meanwhile: [], changes: [[], []] },
])('a dialog over discussion and list $what', async ({ width, meanwhile, changes }) => {
  Object.assign(window, { innerWidth: 1280, innerHeight: 720 });
  const { enter, shell } = openClass();
  const { leave } = enter(useSubWindows);
  const told = () =>
    shell.sent.flatMap(({ channel, values }) => {
      const [name, options] = values as [string, { type: string }];
      return channel === 'bigClassDisplayWindow' ? [`${name} ${options.type}`] : [];
    });
  shell.receive('windowsAbove', [[LIST, TALK]]);
  void confirm({ width, confirmType: 'wide' });
  const frame = () => document.querySelector<HTMLElement>('.dialog-frame');
  await vi.waitFor(() =>
    expect([told(), frame()!.style.paddingRight]).toEqual([
      changes[0],
      changes[0]!.length > 0 ? '' : '824px',
    ]),
  );
  for (const windows of meanwhile) shell.receive('windowsAbove', [windows]);
  dismissConfirm('wide');
  await vi.waitFor(() => expect(frame()).toBeNull());
  expect(told()).toEqual(changes.flat());
  leave();
});
