/*
 * Holds the selected region and the drag in progress, and translates pointer events into changes
 * of both. A press picks the grip and creates the drag function, moves feed it, and release drops
 * it. Between drags, moves only update the grip.
 */
import { computed, ref, shallowRef } from 'vue';
import { useWindowSize } from '@vueuse/core';
import type { Bounds } from '@common/geometry';
import { beginDrag, gripAt, labelPlace, pointWithin, toolbarPlace, type Grip } from './region';

/** The region as the pointer draws, moves and resizes it. */
export function useSelection() {
  const screen = useWindowSize();
  const size = () => ({ width: screen.width.value, height: screen.height.value });
  const region = shallowRef<Bounds>();
  const grip = ref<Grip>('draw');
  const drag = shallowRef<(pointer: { x: number; y: number }) => Bounds>();

  const pointOf = ({ clientX, clientY }: PointerEvent) => pointWithin(size(), { x: clientX, y: clientY });

  function press(event: PointerEvent): void {
    if (event.button !== 0) return;
    // Capture keeps moves and the release coming here even when the pointer leaves the element.
    (event.currentTarget as Element).setPointerCapture(event.pointerId);
    const point = pointOf(event);
    grip.value = gripAt(region.value, point);
    // The drag keeps the region as it was at the press, so each move is computed from there and no
    // error adds up.
    drag.value = beginDrag(grip.value, point, size(), region.value);
  }

  function move(event: PointerEvent): void {
    const point = pointOf(event);
    if (drag.value) region.value = drag.value(point);
    else grip.value = gripAt(region.value, point);
  }

  function release(): void {
    drag.value = undefined;
    // A plain click, or a side pulled exactly onto its opposite, leaves no area and clears the
    // selection.
    if (!region.value?.width || !region.value.height) region.value = undefined;
  }

  return {
    region,
    grip,
    isDragging: computed(() => Boolean(drag.value)),
    labelPlace: computed(() => region.value && labelPlace(region.value, size())),
    toolbarPlace: computed(() => region.value && toolbarPlace(region.value, size())),
    press,
    move,
    release,
  };
}
