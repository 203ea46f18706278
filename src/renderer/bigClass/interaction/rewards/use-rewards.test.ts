// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useUsersModule } from '@classroom/store';
import { member, openClass } from '../../testing/open-class';
import { useRewards } from './use-rewards';

// No sound is needed here: the test looks at the count alone.
vi.mock('./reward-sound', () => ({ playReward() {} }));

// From 4 both orders must lead to 5. If the total comes first, it sets 5 and notes the change as
// 't 7'; the message then finds that id known and adds nothing, where it would otherwise make 6.
test.each([
  ['after', ['message', 'total']],
  ['before', ['total', 'message']],
])("a reward counts once when the server's total comes %s its message", (_when, order) => {
  const { enter, messages, services } = openClass();
  useUsersModule().commit('initUsers', { s1: member('s1', { reward: 4 }) });
  const { leave } = enter(useRewards);
  // Without a `rewardNum` the comparison with the known count can't hold the reward back, so the
  // test rests on the change id.
  const reward = { type: Kinds.REWARD_MSG, data: { userId: 's1', action: 'add' }, userId: 't', realId: '7' };
  const arrivals: Record<string, () => void> = {
    message: () => messages.hear(reward),
    total: () => services.quorvoTim.emit('reward-stored', { userId: 's1', reward: 5, changeId: 't 7' }),
  };
  for (const what of order) arrivals[what]!();
  expect(useUsersModule().users.s1!.reward).toBe(5);
  leave();
});
