// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { refusal, setPageStage, type Answers } from '@foundation/testing/page-stage';
import { confirm, isConfirmed } from '@foundation/ui/overlays/confirm';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { useForbidListModule, useRoomModule } from '../../store';
import type { ImEvents, ImService } from '../contract';
import { LiveModeration } from './moderation';

vi.mock('@foundation/ui/overlays/confirm', () => ({
  confirm: vi.fn(async () => undefined),
  isConfirmed: vi.fn(async () => true),
}));

const SHOP = '/_alive/client/';
const author = { id: 'u_viewer', name: 'Li' };
let told: string[];
let im: TinyEventEmitter<ImEvents>;

beforeEach(() => {
  setActivePinia(createPinia());
  useRoomModule().setRoomInfo({ group_id: 'g' });
  told = [];
  im = Object.assign(new TinyEventEmitter<ImEvents>(), {
    sendSysIm: async ({ system_action }: { system_action: string }) => void told.push(system_action),
  });
});

function open(answers: Answers = {}): LiveModeration {
  setPageStage(answers, { settings: { real_user_id: 'u_me' } });
  return new LiveModeration(im as unknown as ImService);
}

test.each<[string, Answers, (moderation: LiveModeration) => Promise<void>, string[]]>([
  ['a viewer is muted', {}, (one) => one.mute(author), ['forbidUserInfo']],
  ['a refused mute', { [`${SHOP}forbid_user`]: refuse }, (one) => one.mute(author), []],
  [
    'a viewer may write again',
    { [`${SHOP}allowUserInfo`]: () => ({ res: 1 }) },
    unmute,
    ['cancelForbidUser'],
  ],
  ['an unmute without effect', { [`${SHOP}allowUserInfo`]: () => ({ res: 0 }) }, unmute, []],
  ['a message goes', {}, (one) => one.deleteMessage('c', author), ['deleteMineMsg']],
  ['a refused recall', { [`${SHOP}recall_msg`]: refuse }, (one) => one.recall('c', 'u_me'), []],
])('%s: everybody is told what the server has done', async (_what, answers, act, expected) => {
  await act(open(answers));
  expect(told).toEqual(expected);
});

function refuse(): never {
  throw refusal(5, 'Not here');
}
function unmute(moderation: LiveModeration) {
  return moderation.unmute(author);
}

test('nothing happens without the teacher’s yes', async () => {
  vi.mocked(isConfirmed).mockResolvedValueOnce(false);
  vi.mocked(confirm).mockRejectedValueOnce(undefined);
  const moderation = open();
  await moderation.mute(author);
  await moderation.deleteMessage('c', author);
  expect(told).toEqual([]);
});

test('who is muted follows the messages of all teachers', () => {
  open();
  im.emit('forbid_user_info', { user_id: 'u_viewer' });
  expect(useForbidListModule().getIfForbid('u_viewer')).toBe(true);
  im.emit('cancel_forbid_user', { user_id: 'u_viewer' });
  expect(useForbidListModule().getIfForbid('u_viewer')).toBe(false);
});
