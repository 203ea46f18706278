// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, test } from 'vitest';
import { SvgIcon } from './svg-icon';

const drawn = (name: string) => mount(SvgIcon, { props: { name } }).element.innerHTML;

test('names lead to drawings', () => {
  expect(drawn('close')).toContain('<path');
  expect(drawn('closex')).toBe(drawn('close'));
  // Names that the table object merely inherits are no icons: `Object.hasOwn` rejects them, and
  // the svg stays empty.
  expect(drawn('constructor')).toBe('');
});
