// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { storeBeauty } from '../../services/effects/beauty-config';
import { openLive } from '../../testing/open-live';
import { useBeauty } from './use-beauty';

test('a template keeps the strength that came from the account', () => {
  const live = openLive({ services: { effects: { isBeautyOn: true, setBeauty() {} } } });
  // The 55 is among the current strengths, but no choice has remembered it yet.
  storeBeauty({ qingxin: 55 });
  const { group, choose, strength } = live.enter(useBeauty);
  const of = (id: string) => group.value.items.find((item) => item.id === id);
  // The first choose already remembers 55 before it sets the group to 0. ziran has nothing
  // remembered and gets its usual 70; the way back finds the 55 again.
  const seen = ['qingxin', 'ziran', 'qingxin'].map((id) => {
    choose(of(id));
    return strength.value;
  });
  expect(seen).toEqual([55, 70, 55]);
});
