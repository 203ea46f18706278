// @vitest-environment happy-dom
import { nextTick } from 'vue';
import { beforeEach, expect, test, vi } from 'vitest';
import { flushPromises, mount } from '@vue/test-utils';
import { LIVE, openLive } from '../../testing/open-live';
import BackgroundPanel from './BackgroundPanel.vue';
import LayoutDialog from './LayoutDialog.vue';
import PictureCropper from './PictureCropper.vue';

/** An address that ends in "gone" can't be loaded. */
class LoadingImage {
  onload = () => {};
  onerror = (_reason: Error) => {};
  set src(address: string) {
    // The handlers are looked up when the timer fires, so they may be assigned after src, and the
    // answer comes later, as with a real image.
    setTimeout(() => (address.endsWith('gone') ? this.onerror(new Error('Gone')) : this.onload()));
  }
}
/**
 * Replaces OffscreenCanvas: drawing does nothing, and whatever was cut becomes the same small JPEG
 * blob.
 */
class Canvas {
  getContext = () => ({ drawImage() {} });
  convertToBlob = async () => new Blob(['part'], { type: 'image/jpeg' });
}

/**
 * Ends the pending upload with an address. It is set only when upload is called, so a test has to
 * go through beginUpload first.
 */
let arrive: (address: string) => void;
/**
 * Searches the whole document by the exact label. The result can be undefined in spite of the
 * assertion, which beginUpload relies on while it waits for a button to appear.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent.trim() === text)!;

function open(picture: string) {
  const answer = { background_color: [], background_image: { background_value: picture, state: 1 } };
  const upload = () => new Promise<string>((resolve) => (arrive = resolve));
  const { plugins } = openLive({
    answers: { [`${LIVE}background_info`]: () => answer },
    services: { uploads: { upload } },
  });
  const panel = mount(LayoutDialog, { global: { plugins } }).findComponent(BackgroundPanel);
  // background is a function so that each call reads the prop as it is at that moment.
  return { panel, background: () => panel.props('background') };
}

beforeEach(() => {
  vi.stubGlobal('Image', LoadingImage);
  vi.stubGlobal('OffscreenCanvas', Canvas);
  vi.stubGlobal('createImageBitmap', async () => ({ width: 1920, height: 1080, close() {} }));
  // The tests don't unmount their dialogs, so button could otherwise find one from an earlier
  // test.
  document.body.innerHTML = '';
});

// The second value is the type expected after the press: a lost picture can't be chosen, and the
// colour stays in use.
test.each([
  ['https://shop.test/1.jpg', 'background'],
  ['https://shop.test/gone', 'color'],
])('the stored picture %s is chosen by a press, unless it is lost', async (address, type) => {
  const { panel, background } = open(address);
  await vi.waitFor(() => expect(panel.props('isLost')).toBe(type === 'color'));
  await vi.waitFor(() => expect(background().backgroundVal).toBe(address));
  await panel.get('.box').trigger('click');
  expect(background().type).toBe(type);
  // A new colour says nothing about the picture, so isLost has to keep its value.
  panel.vm.$emit('change', { colorVal: '#ffffff' });
  await nextTick();
  expect(panel.props('isLost')).toBe(type === 'color');
});

/**
 * Takes a file, confirms the cut with 确认 and returns while the upload is still pending, which
 * shows as a busy 保存 button.
 */
async function beginUpload({ vm }: ReturnType<typeof open>['panel']): Promise<void> {
  vm.$emit('take', new File(['picture'], 'a.png'));
  await vi.waitFor(() => expect(button('确认')).toBeDefined());
  button('确认').click();
  await vi.waitFor(() => expect(button('保存').getAttribute('aria-busy')).toBe('true'));
}

test('a colour that is chosen while the picture is on its way stays', async () => {
  const { panel, background } = open('');
  await beginUpload(panel);
  panel.vm.$emit('change', { type: 'color', colorVal: '#ffffff' });
  arrive('https://shop.test/2.jpg');
  await flushPromises();
  // The late address is kept in backgroundVal, but it must not switch type back from the colour
  // chosen in the meantime.
  expect(background()).toEqual({
    type: 'color',
    colorVal: '#ffffff',
    backgroundVal: 'https://shop.test/2.jpg',
  });
});

test('a picture arrives while the other panel is shown; before that nothing is saved without it', async () => {
  const { panel } = open('');
  await beginUpload(panel);
  // The layout panel is on show when the address arrives, and the picture must still be there and
  // chosen after the way back.
  button('画面布局设置').click();
  arrive('https://shop.test/2.jpg');
  await flushPromises();
  expect(button('保存').getAttribute('aria-busy')).toBeNull();
  button('背景设置').click();
  await flushPromises();
  expect(document.querySelector<HTMLElement>('.box.chosen')?.style.backgroundImage).toContain('2.jpg');
});

test('a pointer that was pressed elsewhere leaves the picture to cut alone', async () => {
  // The picture is much taller than the frame's shape, which leaves room to move it vertically: an
  // accepted drag would show in the transform.
  const picture = { width: 1000, height: 3000 } as ImageBitmap;
  mount(PictureCropper, { props: { picture } });
  const canvas = document.querySelector('canvas')!;
  const before = canvas.style.transform;
  // buttons: 1 says that a button is held, but no pointerdown came before it on this canvas, so
  // the move must not count as a drag.
  canvas.dispatchEvent(new PointerEvent('pointermove', { buttons: 1, clientY: -100, bubbles: true }));
  await nextTick();
  expect(canvas.style.transform).toBe(before);
});
