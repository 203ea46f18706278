// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import type { MemberRecord } from '@common/records';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useAuthModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useToolsModule,
} from '@classroom/store';
import { BridgeBase } from '@foundation/bridge';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { boardFileName } from './save-board';
import { useLeftBar } from './use-left-bar';
import { useSubWindowButtons } from './use-sub-window-buttons';
import { useToolsPanel } from './use-tools-panel';

const sentCustomMsg = vi.fn();
const ToolService = {
  checkToolAuthWithoutRole: vi.fn(async () => ({ token: 'token' })),
  addTool: vi.fn(async () => ({ unique_key: 'k1' })),
};
const courseManage = { sendLessonParamsByIm: vi.fn(async () => true) };
const quorvoMsg = Object.assign(new TinyEventEmitter<Record<string, [object]>>(), { sentCustomMsg });
const services = Object.assign(new TinyEventEmitter<Record<string, any[]>>(), {
  quorvoMsg,
  ToolService,
  courseManage,
  quorvoCourseWare: new TinyEventEmitter(),
  sensorsLogService: { sentLog: vi.fn() },
  user: {
    getUserInfo: () => ({ user_id: 'me' }),
    isStaff: () => true,
    isSelf: (userId: string) => userId === 'me',
  },
});
const enter = <Result>(use: () => Result) =>
  enterView(use, createPage({ ipc: new BridgeBase(), services: services as never }));

setActivePinia(createPinia());
beforeEach(() => {
  vi.clearAllMocks();
  setPageStage();
  usePersonalInfoModule().initUserInfo({ user_id: 'me', role: 0 });
});

test.each([
  ['Maths', 'Maths_20260305.png'],
  ['a/b: "c"?', 'a_b_ _c___20260305.png'],
  [' .hidden', '_hidden_20260305.png'],
])('the board of lesson %j is saved as %j', (title, name) => {
  expect(boardFileName(title, new Date(2026, 2, 5))).toBe(name);
});

const RESPONDER = 2;
const RANDOM_SELECT = 4;

test('a tool opens once, with the leave of the server, and for somebody', async () => {
  const { switchTool } = enter(useToolsPanel);
  await switchTool(RANDOM_SELECT);
  expect(ToolService.checkToolAuthWithoutRole).not.toHaveBeenCalled();

  ToolService.checkToolAuthWithoutRole.mockRejectedValueOnce({ msg: 'Not you' });
  const error = vi.spyOn(toast, 'error');
  await switchTool(RESPONDER);
  expect(error).toHaveBeenCalledWith('Not you');
  expect(useToolsModule().responder.isOpen).toBe(false);

  useOperateAuthModule().addNewUser({
    user_id: 's1',
    role: 1,
    is_assistant: 0,
    is_online: 1,
  } as MemberRecord);
  await Promise.all([switchTool(RANDOM_SELECT), switchTool(RANDOM_SELECT)]);
  await switchTool(RANDOM_SELECT);
  expect(ToolService.addTool).toHaveBeenCalledOnce();
  expect(sentCustomMsg.mock.calls).toEqual([
    [{ type: Kinds.RANDOM_SELECT_MSG, data: { action: 'open', key: 'k1', token: 'token', user: 'me' } }],
  ]);
});

test('a right for all is shown as before when nobody heard of it, and as asked when a colleague was faster', async () => {
  useRootStore().commit('setLessonState', 1);
  const { changeAuth, hasAllBoards } = enter(() => useLeftBar(() => {}));
  const { commit } = useAuthModule();
  const confirm = async (meanwhile = () => {}) => {
    const done = changeAuth(Kinds.AUTH_BOARD_MSG);
    await vi.waitFor(() =>
      expect(document.querySelector('[role="alertdialog"], [role="dialog"]')).toBeTruthy(),
    );
    meanwhile();
    document.querySelector<HTMLButtonElement>('[data-kind="primary"], .primary')!.click();
    await done;
  };
  courseManage.sendLessonParamsByIm.mockResolvedValueOnce(false);
  await confirm();
  expect(hasAllBoards.value).toBe(false);
  await confirm();
  expect(hasAllBoards.value).toBe(true);
  await confirm(() => commit('setAuthObj', { type: Kinds.AUTH_BOARD_MSG, status: false }));
  expect(hasAllBoards.value).toBe(false);
});

test('the discussion opens at the next press, also after its window was closed twice', async () => {
  const { shell } = setPageStage();
  useRootStore().commit('setSubWinCreated', 'bigClassInteraction');
  const { toggleComment, isDiscussionShown, leave } = enter(useSubWindowButtons);
  await toggleComment();
  shell.receive('interaction-hide');
  shell.receive('interaction-hide');
  expect(isDiscussionShown.value).toBe(false);
  await toggleComment();
  const changes = shell.sent.filter(({ channel }) => channel === 'bigClassDisplayWindow');
  expect(changes.map(({ values }) => (values[1] as { type: string }).type)).toEqual(['show', 'show']);
  leave();
});
