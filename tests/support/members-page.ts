/*
 * Mounts the members' list on a fake shell, fills it with made-up people and times how it copes
 * with changes. `open` has to run first: it installs the shell through which `commit` later sends
 * every change, as the class window would. The timing functions all send such changes and then
 * wait for a frame.
 */
import { wait } from '@common/wait';
import type { MemberRecord } from '@common/records';
import { installFakeShell, type FakeShell } from '@foundation/testing/fake-shell';
import MemberListWindow from '../../src/renderer/bigClassSubProcess/memberList/MemberListWindow.vue';
import { startSubWindow } from '../../src/renderer/bigClassSubProcess/sub-window';

/** The members' list of a teacher in a page of its own; the test plays the class window. */

let shell: FakeShell;

export const idOf = (index: number) => `lu_${index}`;

/**
 * The index decides everything, so a test knows each person beforehand. Index 0 is the teacher, 1
 * and 2 are assistants, and those below 6 are on the podium. Index 5, for example, is on the
 * podium with words, microphone and board forbidden.
 */
function recordOf(index: number): MemberRecord {
  const isTeacher = index === 0;
  const isAssistant = index === 1 || index === 2;
  const isOnPodium = index < 6;
  return {
    ...{ user_id: idOf(index), real_user_id: idOf(index), avatar: '', enter_state: 1, platform_order: 0 },
    user_name: isTeacher ? '林晓雯' : `${'王李张刘陈杨赵黄'[index % 8]}${'子涵浩宇欣怡'[index % 6]} ${index}`,
    role: isTeacher ? 0 : 1,
    is_assistant: isAssistant ? 1 : 0,
    is_online: 1,
    terminal_type: ((index % 4) + 1) as 1 | 2 | 3 | 4,
    on_platform: isOnPodium ? 1 : 0,
    is_forbid_words: index % 7 === 5 ? 1 : 0,
    is_forbid_camera: index === 4 ? 1 : 0,
    is_forbid_microphone: index % 2 ? 1 : 0,
    is_forbid_board: index === 3 ? 0 : 1,
    ...{ on_board: 0, on_board_mode: 0, reward: index % 5 },
  };
}

/**
 * An animation callback runs before the browser paints; the timeout set inside it normally comes
 * after, so the promise resolves once the frame has been drawn.
 */
export const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** Milliseconds from the arrival of the members until they are painted. */
export async function open(count: number): Promise<number> {
  shell = installFakeShell({ settings: { currentWindowIds: { bigClass: 2 } } });
  document.documentElement.dataset.theme = 'dark';
  document.body.innerHTML = '<div id="app"></div>';
  startSubWindow({ name: 'bigClassMemberList', title: '', view: MemberListWindow, state: {} });
  const records = Array.from({ length: count }, (_, index) => recordOf(index));
  const ids = records.map(({ user_id }) => user_id);
  const state = {
    'shareModules/usersModule': { users: Object.fromEntries(records.map((one) => [one.user_id, one])) },
    'shareModules/classGlobalModule': {
      onlineUserIdList: ids.slice(1),
      teacherIdsList: ids.slice(0, 1),
      carousel: { isOpenCarousel: false, carouselMode: 1, seconds: 30 },
    },
    'shareModules/personalInfoModule': { userInfo: records[0], role: 0, isMemberListExport: true },
    'shareModules/studentModule': { handsUpList: [{ userId: idOf(10), userName: '', time: 0 }] },
    globalModule: { lessonState: 1 },
  };
  // Lets the still empty window be drawn first, so that its mounting is not counted in the time.
  await frame();
  const start = performance.now();
  shell.receive('member-list-initialized', [state]);
  await frame();
  return performance.now() - start;
}

export function commit(name: string, payload: unknown): void {
  // The spelling picks the module: `REMOVE_ONLINE_USER_ID` has an underscore and goes to
  // `classGlobalModule`, `syncUserStatus` has none and goes to `usersModule`.
  const module = name.includes('_') ? 'classGlobalModule' : 'usersModule';
  const channel = module === 'usersModule' ? 'user-module-update' : 'global-module-update';
  shell.receive(channel, [{ commit: `shareModules/${module}/${name}`, payload }]);
}

function changeRight(index: number, flag: 0 | 1): void {
  const configList = [{ stateType: 'is_forbid_words', flag }];
  commit('syncUserStatus', { userId: idOf(index), configList });
}

/** Milliseconds until the row shows its new right. */
export async function timeRight(index: number, flag: 0 | 1): Promise<number> {
  const start = performance.now();
  changeRight(index, flag);
  await frame();
  return performance.now() - start;
}

/** Scrolls through the list while rights change and people come and go; gives the work of each frame. */
export async function scrollThrough(count: number, frames: number): Promise<number[]> {
  const list = document.querySelector('.ui-virtual-list')!;
  const works: number[] = [];
  for (let step = 0; step < frames; step += 1) {
    const start = performance.now();
    list.scrollTop += 60;
    if (step % 3 === 0) changeRight(step % count, step % 2 ? 1 : 0);
    if (step % 12 === 0) commit('REMOVE_ONLINE_USER_ID', idOf(count - 1 - step));
    // Brings back the person removed six steps before: step 0 removes `count - 1`, and step 6 adds
    // `count - 1 - 6 + 6`, the same one.
    if (step % 12 === 6) commit('ADD_ONLINE_IDS_LIST', idOf(count - 1 - step + 6));
    await Promise.resolve();
    // Reading the height forces the layout now, after the microtask above has given pending
    // updates a turn, so that this work falls into the measured time.
    void list.scrollHeight;
    await wait(0);
    works.push(performance.now() - start);
    await frame();
  }
  return works;
}
