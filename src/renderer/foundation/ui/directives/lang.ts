import type { FunctionDirective } from 'vue';
import { translator } from '../../language';

/**
 * Adds the language as a class, for styles that differ: English words need wider buttons. After each
 * update again, because a bound `class` that changes replaces all classes.
 */
export const vLang: FunctionDirective<HTMLElement, void> = (element) => {
  element.classList.add(translator.locale);
};
