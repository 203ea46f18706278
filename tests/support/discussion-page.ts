import { wait } from '@common/wait';
import type { DiscussionRequest, HistoryMessage } from '@classroom/chat';
import type { MemberRecord } from '@common/records';
import { installFakeShell, type FakeShell } from '@foundation/testing/fake-shell';
import DiscussionWindow from '../../src/renderer/bigClassSubProcess/interaction/DiscussionWindow.vue';
import { startSubWindow } from '../../src/renderer/bigClassSubProcess/sub-window';

/** The discussion in a page of its own; the test plays the class window. */

const QUESTION = 'May I ask about the third step of this proof? ';

let shell: FakeShell;
let lastId = 0;

const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

function messageOf(id: number): HistoryMessage {
  const realId = String(id);
  return {
    ...{ id: `1-lu_${id % 100}-${realId}`, realId, interact_id: id, userId: `lu_${id % 100}` },
    ...{ nick: `Student ${id % 100}`, avatar: '', content: `${id}: ${QUESTION.repeat(1 + (id % 4))}` },
  };
}

function commit(name: string, payload: unknown): void {
  shell.receive('text-message-update', [{ commit: `shareModules/studentModule/${name}`, payload }]);
}

/** Milliseconds of the page's own work, up to the finished layout. */
async function layOut(start = performance.now()): Promise<number> {
  await Promise.resolve();
  void document.body.offsetHeight;
  await wait(0);
  return performance.now() - start;
}

/** Milliseconds from the moment when the store holds the messages until they are laid out. */
export async function open(count: number): Promise<number> {
  shell = installFakeShell({ settings: { currentWindowIds: { bigClass: 2 } } });
  document.documentElement.dataset.theme = 'dark';
  document.body.innerHTML = '<div id="app"></div>';
  startSubWindow({ name: 'bigClassInteraction', title: '', view: DiscussionWindow, state: {} });
  await frame();
  const userInfo = { user_id: 'lu_1', user_name: 'Student 1' };
  shell.receive('interaction-initialized', [{ 'shareModules/personalInfoModule': { userInfo, role: 1 } }]);
  await frame();
  const history = Array.from({ length: count }, (_, index) => messageOf(count - index));
  lastId = count;
  commit('getHistoryDisMsg', history);
  return layOut();
}

/** Milliseconds from the arrival of one more message until it is laid out. */
export async function addMessage(): Promise<number> {
  const message = { ...messageOf(++lastId), type: 1 };
  const start = performance.now();
  commit('pushNewDisMsg', message);
  const time = await layOut(start);
  await frame();
  return time;
}

export const shownIds = () =>
  [...document.querySelectorAll('article.message')].map((row) => /discuss-(\d+)/.exec(row.className)![1]);

/** What the window has asked of the class, oldest first. */
export const requests = () =>
  shell.sent.filter(({ to }) => to === 2).map(({ values }) => values[0] as DiscussionRequest);

export const answer = (channel: string, ...values: unknown[]) => shell.receive(channel, values);

export function addMember(member: Partial<MemberRecord> & { user_id: string }): void {
  shell.receive('user-module-update', [{ commit: 'shareModules/usersModule/addUser', payload: member }]);
  const commit = 'shareModules/classGlobalModule/ADD_ONLINE_IDS_LIST';
  shell.receive('global-module-update', [{ commit, payload: member.user_id }]);
}
