// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, test } from 'vitest';
import { nextTick } from 'vue';
import { matches, required, useForm } from './form';
import SwitchBtn from './SwitchBtn.vue';
import UiInput from './UiInput.vue';

test('a form says what is wrong first, field by field or all at once', () => {
  const { values, errors, validate } = useForm(
    { password: '', again: '' },
    {
      password: [required('empty'), matches(/\d/, 'no digit')],
      again: [(value, { password }) => (value === password ? undefined : 'different')],
    },
  );
  expect(validate('password')).toBe(false);
  // An empty password breaks both rules, but only the first one's message appears. `again` has no
  // entry, as it wasn't checked.
  expect(errors).toEqual({ password: 'empty' });

  values.password = 'abc';
  expect(validate()).toBe(false);
  // "abc" passes `required` and fails for want of a digit; `again` is still empty and so differs
  // from it.
  expect(errors).toEqual({ password: 'no digit', again: 'different' });

  values.password = values.again = 'abc1';
  expect(validate()).toBe(true);
});

test('the message of a field goes while the user mends it', async () => {
  const { values, errors, validate } = useForm({ phone: '' }, { phone: [matches(/^1\d$/, 'no phone')] });
  validate('phone');
  values.phone = '1';
  await nextTick();
  // "1" still breaks the pattern, so the message stays until "13" matches.
  expect(errors.phone).toBe('no phone');
  values.phone = '13';
  await nextTick();
  expect(errors.phone).toBeUndefined();
});

test('an empty field is a mistake only when the form is sent', () => {
  const { values, errors, leave, validate } = useForm({ code: '' }, { code: [required('empty')] });
  leave('code');
  // Leaving the empty field gives no message, though the same rule fails in `validate` below.
  expect(errors.code).toBeUndefined();
  expect(validate()).toBe(false);
  values.code = '1';
  leave('code');
  expect(errors.code).toBeUndefined();
});

test('a field is not left when only its window loses the focus', () => {
  // An element takes the focus only while it is in the document, hence `attachTo` and the unmount
  // at the end.
  const view = mount(UiInput, { attachTo: document.body });
  const { element } = view.get('input');
  element.focus();
  // The bare event leaves the input as the document's active element, as when a window loses the
  // focus; `blur()` below really moves it away.
  element.dispatchEvent(new FocusEvent('blur'));
  expect(view.emitted('blur')).toBeUndefined();
  element.blur();
  expect(view.emitted('blur')).toHaveLength(1);
  view.unmount();
});

test('refused letters disappear from an input even when its value stays the same', async () => {
  const view = mount(UiInput, {
    props: { modelValue: '12', filter: (text: string) => text.replace(/\D/g, '') },
  });
  const input = view.get('input');
  // The filter turns "12x" into "12", which equals the prop. Without a changed value nothing would
  // be rendered anew, so the component has to reset the input's text itself.
  await input.setValue('12x');
  expect(input.element.value).toBe('12');
  await input.setValue('123');
  expect(view.emitted('update:modelValue')?.at(-1)).toEqual(['123']);
});

test('a disabled switch still reports presses, and only to its owner', async () => {
  const view = mount({
    components: { SwitchBtn },
    template: '<div @click="$emit(\'outer\')"><SwitchBtn :model-value="true" is-disable /></div>',
  });
  // `trigger` skips elements with the native `disabled` attribute, so the switch must show its
  // state in another way.
  await view.get('button').trigger('click');
  // The switch is on, so a press asks for false.
  expect(view.getComponent(SwitchBtn).emitted('update:modelValue')).toEqual([[false]]);
  expect(view.emitted('outer')).toBeUndefined();
});
