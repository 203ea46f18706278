// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, test, vi } from 'vitest';
import { useUsersModule } from '@classroom/store';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { useMuteMessages } from './use-mute-messages';

test('a student whom the server does not mute is told that he may write, and so is who muted him', async () => {
  setPageStage();
  setActivePinia(createPinia());
  const users = useUsersModule();
  users.commit('initUsers', { lu_1: { user_id: 'lu_1', user_name: 'Li', role: 1 } } as never);
  const error = vi.spyOn(toast, 'error');
  let lastId = 0;
  const quorvoMsg = Object.assign(new TinyEventEmitter(), {
    sentCustomMsg: vi.fn((request: { type: number }) => {
      const message = { ...request, id: String(++lastId) };
      queueMicrotask(() => quorvoMsg.emit(`sendCustomSuccess-${request.type}`, message));
      return message;
    }),
  });
  const updateStudentForbidWordsState = vi.fn().mockRejectedValue({ msg: 'Not now' });
  const getUserList = async () => ({ user_data: { lu_1: { is_forbid_words: 0 } } });
  const services = { quorvoMsg, courseManage: { updateStudentForbidWordsState, getUserList } };
  const { leave } = enterView(useMuteMessages, createPage({ services } as never));

  quorvoMsg.sentCustomMsg({ type: 4, data: { userId: 'lu_1', flag: 1 } } as never);
  await vi.waitFor(() => expect(error).toHaveBeenCalledOnce());
  await vi.waitFor(() => expect(users.users.lu_1!.is_forbid_words).toBe(0));
  expect(quorvoMsg.sentCustomMsg).toHaveBeenCalledTimes(2);
  expect(updateStudentForbidWordsState).toHaveBeenCalledOnce();
  leave();
});
