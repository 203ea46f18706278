/*
 * Covers an element with a spinner that is built once, when the element is mounted. The overlay is
 * remembered by element in a weak map, and later updates only switch its display. The look comes
 * from the directive's argument, which is read at mount alone, so changing it afterwards has no
 * effect.
 */
import { h, render, type ObjectDirective } from 'vue';
import { SvgIcon } from '../../icons';
import { t } from '../../language';
import './loading.css';

type Variant = 'livingInit' | 'entranceList' | 'infotag' | 'shareLoading';

/**
 * A variant without an entry, such as livingInit, gets only the common class.
 */
const OVERLAY_CLASSES: Partial<Record<string, string>> = {
  entranceList: 'white',
  infotag: 'fillwhite',
  shareLoading: 'share-loading',
} satisfies Partial<Record<Variant, string>>;

const overlays = new WeakMap<HTMLElement, HTMLElement>();

const liveSpinner = () => h('span', { class: 'living-init-loading' }, [h('i'), h('i'), h('i'), h('i')]);

function createOverlay(variant: string | undefined): HTMLElement {
  const overlay = document.createElement('div');
  overlay.className = ['loading-directives', OVERLAY_CLASSES[variant ?? '']].filter(Boolean).join(' ');
  overlay.setAttribute('role', 'status');
  const isLive = variant === 'livingInit' || variant === 'shareLoading';
  // Two variants use the animated bars, the others and the default the icon.
  const parts = [isLive ? liveSpinner() : h(SvgIcon, { name: 'solid-blue-loading' })];
  if (variant === 'shareLoading') parts.push(h('p', t('c_screenSharingLoad')));
  // Rendered once and not reactive: the text keeps the language it had at mount.
  render(h('div', parts), overlay);
  return overlay;
}

/**
 * An element without an overlay is skipped.
 */
const show = (overlay: HTMLElement | undefined, visible: boolean) => {
  if (overlay) overlay.style.display = visible ? 'flex' : 'none';
};

/** `v-loading="isLoading"` covers the element with a spinner; `v-loading:shareLoading` picks another look. */
export const vLoading: ObjectDirective<HTMLElement, boolean, string, Variant> = {
  mounted(element, { value, arg }) {
    const overlay = createOverlay(arg);
    show(overlay, value);
    overlays.set(element, overlay);
    element.append(overlay);
    element.classList.add('loadingroot-directives');
  },
  updated: (element, { value }) => show(overlays.get(element), value),
};
