import type { ObjectDirective } from 'vue';
import { translator } from '../../language';

/** Adds the language as a class, for styles that differ: English words need wider buttons. */
export const vLang: ObjectDirective<HTMLElement, void> = {
  mounted: (element) => element.classList.add(translator.locale),
};
