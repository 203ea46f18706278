// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, test } from 'vitest';
import { nextTick } from 'vue';
import LoadedPicture from './LoadedPicture.vue';

test('a picture that could not be loaded is tried again when the network is back', async () => {
  const picture = mount(LoadedPicture, { props: { src: 'https://a/1.png' } });
  await picture.get('img').trigger('error');
  expect(picture.find('img').exists()).toBe(false);
  // Goes to the window, where the browser reports a returning network.
  dispatchEvent(new Event('online'));
  // Unlike trigger, a plain dispatchEvent does not wait for Vue to render.
  await nextTick();
  expect(picture.find('img').exists()).toBe(true);
  picture.unmount();
});

test('a picture that failed is tried again after another one', async () => {
  const picture = mount(LoadedPicture, { props: { src: 'https://a/1.png' } });
  await picture.get('img').trigger('error');
  await picture.setProps({ src: 'https://a/2.png' });
  await picture.get('img').trigger('load');
  // The failure must not stick to the address: coming back to the first picture after another has
  // loaded shows an img again.
  await picture.setProps({ src: 'https://a/1.png' });
  expect(picture.find('img').exists()).toBe(true);
  picture.unmount();
});

test('a picture in a message that would keep the page busy is never painted', async () => {
  const picture = mount(LoadedPicture, { props: { src: 'https://a/1.png', isFromOthers: true } });
  const image = picture.get('img');
  // The class is there before load, while the picture's size is still unknown.
  expect(image.classes()).toContain('unmeasured');
  // Sets the size by hand before the load event: 16,000 by 16,000 is 256 million pixels.
  Object.defineProperties(image.element, {
    naturalWidth: { value: 16_000 },
    naturalHeight: { value: 16_000 },
  });
  await image.trigger('load');
  // The image is gone right after load, instead of losing the class and being shown.
  expect(picture.find('img').exists()).toBe(false);
  picture.unmount();
});
