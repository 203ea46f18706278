// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useOperateAuthModule, useToolsModule } from '@classroom/store';
import { toast } from '@foundation/ui/toast/toast';
import { member, openClass, OWN_ID } from '../testing/open-class';
import { useToolClose } from './tool-closing';

/**
 * Deleting the tool's record is answered by a stub. The spy on the shared toast outlives a test,
 * so its earlier calls are cleared.
 */
function enterClass() {
  const { messages, enter } = openClass({ services: { ToolService: { deleteToolInfo: async () => ({}) } } });
  const info = vi.spyOn(toast, 'info').mockClear();
  return { messages, info, ...enter(useToolClose) };
}

test('who opened a tool hears who closed it', () => {
  const { messages, info, sendCloseToolMessage } = enterClass();
  const tools = useToolsModule();
  tools.commit('setToolUsedKey', { key: Tools.COUNTDOWN, value: 'other' });
  sendCloseToolMessage(Tools.COUNTDOWN);
  const data = { closeUser: OWN_ID, openUser: 'other', toolType: Tools.COUNTDOWN };
  expect(messages.sent).toEqual([{ type: Kinds.TOOL_CLOSE_MSG, data }]);

  // The notice takes the closer's name from the list of users, so the assistant has to be in it.
  useOperateAuthModule().addNewUser(member('a1', { user_name: 'An', is_assistant: 1 }));
  const hear = (openUser: string) => messages.receive(Kinds.TOOL_CLOSE_MSG, { ...data, openUser }, 'a1');
  // The message names another opener, and sending has already cleared the stored one: nothing here
  // points to this user.
  hear('other');
  expect(info).not.toHaveBeenCalled();
  tools.commit('setToolUsedKey', { key: Tools.COUNTDOWN, value: OWN_ID });
  hear(OWN_ID);
  expect(info).toHaveBeenCalledWith('助教 An 关闭了 计时器');
  expect(tools.getToolUsedKey(Tools.COUNTDOWN)).toBe('');
});

// No opener is stored at first, so the closer's own id goes out as `openUser`.
test('who has entered since the opening closes a tool for everybody, and its opener hears of it', () => {
  const { messages, info, sendCloseToolMessage } = enterClass();
  sendCloseToolMessage(Tools.ANSWER_MACHINE);
  const data = { closeUser: OWN_ID, openUser: OWN_ID, toolType: Tools.ANSWER_MACHINE };
  expect(messages.sent).toEqual([{ type: Kinds.TOOL_CLOSE_MSG, data }]);

  useToolsModule().commit('setToolUsedKey', { key: Tools.ANSWER_MACHINE, value: OWN_ID });
  // The message names the wrong opener, lt1; the notice still comes, because the store knows that
  // this user opened the tool.
  messages.receive(Kinds.TOOL_CLOSE_MSG, { ...data, closeUser: 'lt1', openUser: 'lt1' }, 'lt1');
  expect(info).toHaveBeenCalledOnce();
});
