export { vDebounce } from './debounce';
export { vLang } from './lang';
export { vLoading } from './loading';
export { vMarkup } from './markup';
export { vPopper } from './popper';
export { vZIndex } from './z-index';
