// @vitest-environment happy-dom
import { effectScope, reactive, nextTick } from 'vue';
import { expect, test } from 'vitest';
import { useProgressSlider, type ProgressSliderProps } from './progress-slider';

function slider(options: ProgressSliderProps = {}) {
  const props = reactive({
    width: 150,
    buttonType: 'big',
    percentNow: 0,
    duration: 0,
    showProgressTip: true,
    disable: false,
    ...options,
  });
  const reported: number[] = [];
  const scope = effectScope();
  const rules = scope.run(() => useProgressSlider(props, (fraction) => reported.push(fraction)))!;
  return { ...rules, props, reported, scope };
}

const pointer = (kind: string, clientX = 0) => new MouseEvent(kind, { clientX });
/**
 * The events go to the document, not to the button, because a drag goes on after the pointer has
 * left it.
 */
const move = (clientX: number) => document.dispatchEvent(pointer('pointermove', clientX));
const release = () => document.dispatchEvent(pointer('pointerup'));

// The reported fraction is the filled width divided by the whole width. At 150 the button stops at
// 138, which gives 0.92; from 0.2 it stands at 30, and 30 more make 60 / 150 = 0.4.
test.each<[string, ProgressSliderProps, number, number[]]>([
  ['far to the left', { percentNow: 0.5 }, -900, [0]],
  ['far to the right', {}, 900, [0.92]],
  ['far to the right, small button', { width: 80, buttonType: 'small' }, 900, [0.9]],
  ['from where the button stood', { percentNow: 0.2 }, 30, [0.4]],
  ['while disabled', { disable: true }, 30, []],
])('dragging %s', (_name, options, distance, expected) => {
  const { grab, reported, isDragging } = slider(options);
  grab(pointer('pointerdown', 10));
  move(10 + distance);
  release();
  // After the release the drag is over, so this second move and release must report nothing more.
  move(500);
  release();
  expect(reported).toEqual(expected);
  expect(isDragging.value).toBe(false);
});

test('a press on the track reports and waits for the player to follow', async () => {
  const { jump, reported, filled, props } = slider();
  jump(0);
  jump(75);
  // The button is centred on the press: 75 less 6, half its width, is 69, and 69 / 150 = 0.46. The
  // press at 0 is held at 0.
  expect(reported).toEqual([0, 0.46]);
  expect(filled.value).toBe(0);
  props.percentNow = 1;
  await nextTick();
  expect(filled.value).toBe(138);
});

test('the button keeps its share of a slider that grows', async () => {
  const { filled, props } = slider({ percentNow: 0.5 });
  props.width = 600;
  await nextTick();
  expect(filled.value).toBe(300);
});

test('the time shows the whole second that the button stands on', () => {
  // In floating point 0.29 * 100 is 28.999999999999996, so simply cutting off the fraction would
  // show 28.
  expect(slider({ width: 100, duration: 100, percentNow: 0.29 }).time.value).toBe('00:00:29');
});

test('the time follows the button while the medium plays on', async () => {
  const { grab, time, filled, props, scope } = slider({ duration: 7200 });
  grab(pointer('pointerdown'));
  move(75);
  props.percentNow = 0.1;
  await nextTick();
  // During the drag percentNow doesn't move the button: 75 of 150 is half of 7200 seconds, one
  // hour.
  expect([filled.value, time.value]).toEqual([75, '01:00:00']);
  scope.stop();
  // The drag was never released, so ending the scope has to detach it from the document.
  move(20);
  expect(filled.value).toBe(75);
});
