// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, test } from 'vitest';
import TileRow from './TileRow.vue';

test('of thousands of tiles only those near the view exist', async () => {
  const row = mount(TileRow, {
    props: { count: 2000, current: 0, label: 'Pages' },
    slots: { default: '<template #default="{ index }"><li>{{ index + 1 }}</li></template>' },
  });
  // The texts are one-based, so index 1000 reads 1001.
  const shown = () => row.findAll('li').map((tile) => Number(tile.text()));
  expect(shown()[0]).toBe(1);
  row.element.scrollLeft = 120 * 1000;
  // Setting scrollLeft alone does not tell the component; the event does.
  await row.trigger('scroll');
  expect(shown()).toContain(1001);
  // The tiles of the first view must be gone, not merely joined by new ones.
  expect(shown().length).toBeLessThan(50);
  row.unmount();
});
