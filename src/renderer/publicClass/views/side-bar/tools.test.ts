// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import type { RoomInfo } from '../../records';
import { useInteractionModule, usePublicClassStore } from '../../store';
import { openLive } from '../../testing/open-live';
import { useTools } from './use-tools';

/**
 * Only the number 1 counts as on in useTools. The row below with '1' and 2 shows that a string or
 * another number leaves a tool off.
 */
const ALL_ON = { is_prize_on: 1, is_red_packet_on: 1, is_sign_in_on: 1, is_open_vote: 1, is_open_qus: 1 };

/**
 * Runs useTools inside a fresh live. The settings seed the stored marks that decide whether a tool
 * still counts as new.
 */
function open(info: Partial<RoomInfo>, isDaviv = false, settings = {}) {
  const live = openLive({
    room: info,
    shell: { settings, config: { platform: 'https://platform.example' } },
  });
  usePublicClassStore().isDaviv = isDaviv;
  const { tools, open } = live.enter(useTools);
  const find = (label: string) => tools.value.find((tool) => tool.label === label)!;
  // Cuts the leading l_ from each label and adds a hyphen to a tool that is off, so l_draw reads
  // draw or draw-. One string thus checks the offer, the order and the state together.
  const names = () => tools.value.map(({ label, isOff }) => label.slice(2) + (isOff ? '-' : '')).join(' ');
  return { shell: live.shell, tools, open, find, names };
}
// Dialogs are found by the text of their buttons, so one left over from an earlier test could be
// pressed by mistake.
afterEach(() => document.body.replaceChildren());

// Two enterprise rows switch nothing on, yet quest and vote carry no hyphen there. The last row
// adds is_prize_on alone, which brings draw in.
test.each([
  ['a usual live', ALL_ON, false, 'wheatManagement draw redPacket attendance quest vote reserve'],
  [
    'one without switches',
    { is_open_vote: '1', is_sign_in_on: 2 },
    false,
    'wheatManagement draw- redPacket- attendance- quest- vote- reserve',
  ],
  ['a smart campus', { ...ALL_ON, is_smart_campus: 1 }, false, 'wheatManagement draw redPacket attendance'],
  [
    'a vertical one',
    { ...ALL_ON, alive_mode: 1 },
    false,
    'wheatManagement draw redPacket attendance reserve',
  ],
  ['an enterprise shop', { app_version_type: 170 }, false, 'wheatManagement quest vote'],
  ['an enterprise live', { app_version_type: 170 }, true, 'pickWeek coupon pickCard quest vote'],
  ['one with draws', { is_prize_on: 1 }, true, 'draw pickWeek coupon pickCard quest vote'],
])('the tools of %s', (_what, info, isDaviv, names) =>
  expect(open(info as Partial<RoomInfo>, isDaviv).names()).toBe(names),
);

test('a tool counts as new until it is opened, in each shop by itself', () => {
  const { find, open: choose, shell } = open(ALL_ON, false, { 'shop_teacher-quest-newTab': true });
  expect([find('l_quest').isNew, find('l_vote').isNew]).toEqual([false, true]);
  // The entries of tools are copies, so the test looks the tool up again after opening it; the
  // copy passed in here keeps its old isNew.
  choose(find('l_vote'));
  expect(find('l_vote').isNew).toBe(false);
  expect(shell.settings['shop_teacher-vote-newTab']).toBe(true);
  expect(useInteractionModule().toolPages).toEqual({ vote: '' });
});

// With an empty record the draw tool is off. Opening it must lead to the dialog, first to the help
// article and then to the console, and must leave toolPages untouched.
test('a tool that is off explains itself and leads to the console', async () => {
  const { find, open: choose, shell } = open({});
  choose(find('l_draw'));
  const press = async (text: string) => {
    const button = () => [...document.querySelectorAll('button')].find((one) => one.textContent === text);
    await vi.waitFor(() => expect(button()).toBeDefined());
    button()!.click();
  };
  await press('查看功能介绍');
  await press('去开启');
  await vi.waitFor(() =>
    expect(shell.sent.map(({ values }) => values[0])).toEqual([
      'https://platform.example/local/help/draw',
      'https://platform.example/live#/detail?id=l_1',
    ]),
  );
  expect(useInteractionModule().toolPages).toEqual({});
});
