// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, test } from 'vitest';
import { setPageStage } from '../testing/page-stage';
import OutsideFile from './OutsideFile.vue';

const own = 'https://files.velmora.example/a.png';
const strange = 'https://a.example/a.png';

// The last column is the address that a click must hand to the browser; undefined means that the
// picture itself is there and nothing is to be clicked.
test.each([
  ['a picture of the own storage is shown', { address: own }, undefined],
  ['one at a server of strangers opens in the user’s browser', { address: strange }, strange],
  ['so does one whose preview alone is here', { address: own, full: strange }, strange],
  ['a teacher’s is shown wherever it lies', { address: strange, isTrusted: true }, undefined],
])('%s', async (_what, props, opened) => {
  const { shell } = setPageStage();
  const file = mount(OutsideFile, { props, slots: { default: '<img>' } });
  // `get` throws when there is no such element, so a strange picture that is shown at once fails
  // here already.
  if (opened) await file.get('.outside').trigger('click');
  expect(shell.sent.map(({ values }) => values[0])).toEqual(opened ? [opened] : []);
  expect(file.find('img').exists()).toBe(!opened);
  file.unmount();
});
