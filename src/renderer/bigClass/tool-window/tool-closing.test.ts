// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import type { MemberRecord } from '@common/records';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useOperateAuthModule, usePersonalInfoModule, useToolsModule } from '@classroom/store';
import { BridgeBase } from '@foundation/bridge';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { useToolClose } from './tool-closing';

const sentCustomMsg = vi.fn();
const quorvoMsg = Object.assign(new TinyEventEmitter<Record<string, [object]>>(), { sentCustomMsg });
const services = {
  quorvoMsg,
  ToolService: { deleteToolInfo: vi.fn(async () => ({})) },
  user: {
    getUserInfo: () => ({ user_id: 'me' }),
    isStaff: () => true,
    isSelf: (userId: string) => userId === 'me',
  },
};
const enter = <Result>(use: () => Result) =>
  enterView(use, createPage({ ipc: new BridgeBase(), services: services as never }));

/** One for all tests: the page has one record of who opened what. */
setActivePinia(createPinia());
beforeEach(() => {
  vi.clearAllMocks();
  setPageStage();
  usePersonalInfoModule().initUserInfo({ user_id: 'me', role: 0 });
});

test('who opened a tool hears who closed it', () => {
  const { sendCloseToolMessage } = enter(useToolClose);
  const tools = useToolsModule();
  tools.commit('setToolUsedKey', { key: Tools.COUNTDOWN, value: 'other' });
  sendCloseToolMessage(Tools.COUNTDOWN);
  const data = { closeUser: 'me', openUser: 'other', toolType: Tools.COUNTDOWN };
  expect(sentCustomMsg).toHaveBeenCalledWith({ type: Kinds.TOOL_CLOSE_MSG, data });

  const info = vi.spyOn(toast, 'info');
  useOperateAuthModule().addNewUser({
    user_id: 'a1',
    user_name: 'An',
    role: 1,
    is_assistant: 1,
  } as MemberRecord);
  const hear = (openUser: string) =>
    quorvoMsg.emit(`getCustomMsg-${Kinds.TOOL_CLOSE_MSG}`, { userId: 'a1', data: { ...data, openUser } });
  hear('other');
  expect(info).not.toHaveBeenCalled();
  tools.commit('setToolUsedKey', { key: Tools.COUNTDOWN, value: 'me' });
  hear('me');
  expect(info).toHaveBeenCalledWith('助教 An 关闭了 计时器');
  expect(tools.getToolUsedKey(Tools.COUNTDOWN)).toBe('');
});

test('who has entered since the opening closes a tool for everybody, and its opener hears of it', () => {
  const { sendCloseToolMessage } = enter(useToolClose);
  sendCloseToolMessage(Tools.ANSWER_MACHINE);
  const data = { closeUser: 'me', openUser: 'me', toolType: Tools.ANSWER_MACHINE };
  expect(sentCustomMsg).toHaveBeenCalledWith({ type: Kinds.TOOL_CLOSE_MSG, data });

  const info = vi.spyOn(toast, 'info');
  useToolsModule().commit('setToolUsedKey', { key: Tools.ANSWER_MACHINE, value: 'me' });
  const received = { ...data, closeUser: 'lt1', openUser: 'lt1' };
  quorvoMsg.emit(`getCustomMsg-${Kinds.TOOL_CLOSE_MSG}`, { userId: 'lt1', data: received });
  expect(info).toHaveBeenCalledOnce();
});
