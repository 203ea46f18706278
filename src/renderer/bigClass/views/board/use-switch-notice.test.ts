// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, test, vi } from 'vitest';
import { usePersonalInfoModule, useUsersModule } from '@classroom/store';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { PageList } from './pages/use-page-list';
import { useSwitchNotice } from './use-switch-notice';

test('whose file gives way to another’s is told once who did it', () => {
  setPageStage();
  setActivePinia(createPinia());
  usePersonalInfoModule().initUserInfo({ user_id: 'own', role: 0 });
  useUsersModule().commit('addUser', { user_id: 'lt_2', user_name: '林老师', role: 2 } as never);
  const said = vi.spyOn(toast, 'info');
  const quorvoBoard = Object.assign(new TinyEventEmitter(), { initFinished: true });
  const sensorsLogService = { sentLog: vi.fn() };
  const services = Object.assign(new TinyEventEmitter(), { quorvoBoard, sensorsLogService });
  const list = { fileId: '#DEFAULT' } as PageList;
  enterView(() => useSwitchNotice(list), createPage({ ipc: {} as never, services }));
  const show = (fileId: string, operator: string) => {
    list.fileId = fileId;
    const event = operator === 'own' ? 'sendBoardSyncData' : 'boardSyncDataUpdated';
    quorvoBoard.emit(event, { operator, actions: [{ action: 401, toBoardId: `1#${fileId}` }] });
    return said.mock.calls.splice(0).map(([text]) => text);
  };

  expect(show('a', 'lt_2')).toEqual([]);
  expect(show('b', 'own')).toEqual([]);
  expect(show('c', 'lt_2')).toEqual(['助教 林老师 切换了课件']);
  expect(show('d', 'lt_2')).toEqual([]);
});
