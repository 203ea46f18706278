// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { useUsersModule } from '@classroom/store';
import { toast } from '@foundation/ui';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { openClass, OWN_ID } from '../../testing/open-class';
import type { PageList } from './pages/use-page-list';
import { useSwitchNotice } from './use-switch-notice';

// The four calls walk through the hook's two remembered values. "a" passes silently because no
// switcher is known yet, "b" makes this user the last switcher, "c" differs in both person and
// file and is told, and "d" comes from the person just named.
test('whose file gives way to another’s is told once who did it', () => {
  const quorvoBoard = Object.assign(new TinyEventEmitter(), { initFinished: true });
  const { enter } = openClass({ services: { quorvoBoard } });
  useUsersModule().commit('addUser', { user_id: 'lt_2', user_name: '林老师', role: 2 } as never);
  const said = vi.spyOn(toast, 'info');
  const list = { fileId: '#DEFAULT' } as PageList;
  enter(() => useSwitchNotice(list));
  // The file is put into the list before the event, since the hook compares `list.fileId` at the
  // moment the event arrives. Emptying the mock's calls leaves just the notices of this one
  // switch.
  const show = (fileId: string, operator: string) => {
    list.fileId = fileId;
    const event = operator === OWN_ID ? 'sendBoardSyncData' : 'boardSyncDataUpdated';
    quorvoBoard.emit(event, { operator, actions: [{ action: 401, toBoardId: `1#${fileId}` }] });
    return said.mock.calls.splice(0).map(([text]) => text);
  };

  expect(show('a', 'lt_2')).toEqual([]);
  expect(show('b', OWN_ID)).toEqual([]);
  expect(show('c', 'lt_2')).toEqual(['助教 林老师 切换了课件']);
  expect(show('d', 'lt_2')).toEqual([]);
});
