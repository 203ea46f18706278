/*
 * Drives `mirrorToSubWindows` through a faked shell and checks which window hears which commit.
 * The tests let windows with the ids 7 and 8 ask for their first state, commit on the real stores
 * and compare what `shell.sent` has recorded. A window gets commits only once it has asked, so the
 * asking has to come before the commits under test.
 */
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test } from 'vitest';
import { watch } from 'vue';
import { installFakeShell, type FakeShell } from '@foundation/testing/fake-shell';
import { useRootStore, useStudentModule, useToolsModule, useUsersModule } from '..';
import { mirrorToSubWindows } from './main-window';

let shell: FakeShell;

beforeEach(() => {
  shell = installFakeShell();
  const pinia = createPinia();
  // The tests call the `use…` functions without a pinia, so the mirrored one must be the active
  // one; otherwise their commits would not reach the listener.
  setActivePinia(pinia);
  mirrorToSubWindows(pinia);
});

const sentToPages = () => shell.sent.filter(({ to }) => to !== 0);

test('a window gets the state that it asks for, then the commits of its modules', () => {
  const root = useRootStore();
  root.commit('setLessonState', 0);
  expect(sentToPages()).toEqual([]);

  const request = { globalModule: ['lessonState', 'nonsense'], 'businessModules/none': ['a'] };
  shell.receive('member-list-initialized', [request], 7);
  shell.receive('screen-share-window-select-initialized', [{}], 8);
  shell.sent.splice(0, 4);

  const nickname = { userId: 's1', newNickname: 'Li' };
  root.commit('setLessonState', 1);
  root.commit('setEndTime', 5);
  root.commit('setSubWinCreated', 'bigClassMemberList');
  useUsersModule().commit('setNickname', nickname);
  useToolsModule().commit('setCountdownShow', true);
  // `setEndTime` has no root route and the tools module has no route at all, so neither appears.
  // `setLessonState` is routed to three windows, of which only 7 has asked.
  expect(sentToPages()).toEqual([
    { to: 7, channel: 'global-module', values: [{ commit: 'setLessonState', payload: 1 }] },
    {
      to: 8,
      channel: 'global-module',
      values: [{ commit: 'setSubWinCreated', payload: 'bigClassMemberList' }],
    },
    {
      to: 7,
      channel: 'user-module-update',
      values: [{ commit: 'shareModules/usersModule/setNickname', payload: nickname }],
    },
  ]);
});

test('a commit that another one causes comes after it', () => {
  shell.receive('member-list-initialized', [{}], 7);
  const users = useUsersModule();
  users.commit('addUser', { user_id: 's1' } as never);
  watch(
    () => users.users.s1!.user_name,
    () => useRootStore().commit('setLessonState', 1),
    { flush: 'sync' },
  );
  // The sync watcher commits while `setNickname` is still running; the outer commit is sent first
  // because the listener hears it before it is done.
  users.commit('setNickname', { userId: 's1', newNickname: 'Li' });
  const commits = sentToPages().flatMap(({ values }) => (values as { commit?: string }[])[0]?.commit ?? []);
  expect(commits).toEqual([
    'shareModules/usersModule/addUser',
    'shareModules/usersModule/setNickname',
    'setLessonState',
  ]);
});

test('the members’ list hears of raised hands, but not of the chat', () => {
  shell.receive('member-list-initialized', [{}], 7);
  const { commit } = useStudentModule();
  commit('addUnReadComment', 'm1');
  commit('pushHandsUpList', { userId: 's1', userName: 'Li', time: 1 });
  const commits = sentToPages().flatMap(({ values }) => (values as { commit?: string }[])[0]?.commit ?? []);
  expect(commits).toEqual(['shareModules/studentModule/pushHandsUpList']);
});

test('old messages that the class removes stay in the discussion, where somebody may be reading them', () => {
  shell.receive('interaction-initialized', [{}], 7);
  shell.receive('screen-share-status-bar-initialized', [{}], 8);
  // Drops the answers to the two requests, so that only what the trim sends is compared.
  shell.sent.length = 0;
  useStudentModule().commit('trimMsgLists');
  expect(sentToPages().map(({ to }) => to)).toEqual([8]);
});
