/*
 * Runs `Camera` against a fake processor to check which failures of effects are reported, and that
 * a late one does not undo a newer choice.
 */
import { expect, test, vi } from 'vitest';
import { NO_EFFECTS, type PictureEffects } from '../picture/messages';
import { Camera } from './camera';

test('effects that fail late leave the newer ones alone', async () => {
  type Fail = (reason: string, effects: PictureEffects) => void;
  const begun: { effects: PictureEffects; fail: Fail }[] = [];
  const track = Object.assign(new EventTarget(), { readyState: 'live' });
  const onEffectsLost = vi.fn();
  const camera = new Camera({
    devices: { current: () => ({ deviceId: 'drawn-camera-1' }) },
    processor: {
      prepare() {},
      endUnused() {},
      draw: () => ({ track, stop() {} }),
      // Keeps each begun picture's `fail`, so the test chooses the moment of failure.
      change(_source: unknown, effects: PictureEffects, fail: Fail) {
        const picture = { track, hasFailed: false, setEffects() {}, setBackground() {}, stop() {} };
        begun.push({
          effects,
          fail(...failure) {
            // Set before the callback, as `Camera` reads it to decide between adjusting the
            // picture and beginning another.
            picture.hasFailed = true;
            fail(...failure);
          },
        });
        return picture;
      },
    },
    label: () => '',
    onPicture() {},
    onOpened() {},
    onProblem() {},
    onEffectsLost,
  } as never);
  const settled = () => new Promise((done) => setTimeout(done));
  const [blurred, soft]: PictureEffects[] = [
    { ...NO_EFFECTS, background: 'blurred' },
    { ...NO_EFFECTS, softness: 1 },
  ];
  camera.open('preview');
  camera.setEffects(blurred!);
  await settled();
  camera.setEffects(soft!);
  // Fails before the soft effects are applied. They need a second picture, but nothing is reported
  // because blurring is no longer wanted.
  begun[0]!.fail('No model', blurred!);
  await settled();
  expect([begun.map(({ effects }) => effects), onEffectsLost.mock.calls]).toEqual([[blurred, soft], []]);
  // Now the chosen effects fail: reported once, and no third picture is begun.
  begun[1]!.fail('No canvas', soft!);
  await settled();
  expect([begun.length, onEffectsLost.mock.calls]).toEqual([2, [['No canvas']]]);
});
