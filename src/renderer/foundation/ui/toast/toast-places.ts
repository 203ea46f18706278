import { useElementBounding } from '@vueuse/core';
import { computed, ref, watch, type Ref } from 'vue';

/** How many `<ToastPlace>` the page has; two while one view takes over from another. */
export const toastPlaces = ref(0);

/** Where the longest toast in a place begins, in pixels from the window's left; endless without one. */
export const toastStart = ref(Infinity);

/** Of the longest toast in a place, in pixels, as far as the place lets it; endless while that is measured. */
export const toastWidth = ref(0);

/** Whether a toast stands over what is left of its place: half a title reads worse than none. */
export function useCoveredByToast(element: Readonly<Ref<HTMLElement | null>>) {
  const { right, update } = useElementBounding(element);
  // A toast narrows the elements beside it, which moves this one.
  watch(toastStart, update);
  return computed(() => toastStart.value < right.value);
}

const GAP_PX = 12;

/** Whether the toast, with a gap at its ends, fits between `start` and an element that stands further right. */
export function useRoomForToast(start: number, element: Readonly<Ref<HTMLElement | null>>) {
  const { left, update } = useElementBounding(element);
  watch(toastWidth, update);
  return computed(() => toastWidth.value + 2 * GAP_PX <= left.value - start);
}

/** Widest that an element at the start of a place may be beside a toast, as a style has it. */
export const useWidthBesideToast = (element: Readonly<Ref<HTMLElement | null>>) =>
  computed(() => {
    if (!element.value || toastStart.value === Infinity) return undefined;
    return `${Math.max(0, toastStart.value - element.value.getBoundingClientRect().left - GAP_PX)}px`;
  });
