import type { ObjectDirective } from 'vue';
import { zIndexOf } from '../layers';

/** `v-z-index="'tool'"` puts an element on a layer, `v-z-index.global="'toast'"` on a sub-layer. Set once. */
export const vZIndex: ObjectDirective<HTMLElement, string> = {
  beforeMount(element, { value, modifiers }) {
    if (!value) return;
    const [layer] = Object.keys(modifiers);
    const zIndex = layer === undefined ? zIndexOf(value) : zIndexOf(layer, value);
    if (zIndex !== undefined) element.style.zIndex = String(zIndex);
  },
};
