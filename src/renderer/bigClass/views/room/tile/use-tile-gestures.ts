import { onBeforeUnmount, onMounted, shallowRef, type ShallowRef } from 'vue';
import { useEventListener } from '@vueuse/core';
import { resize, type Edges, type Rect, type RoomAreas } from '../places/places';
import { VideoDragger } from './video-dragger';

interface Gestures {
  /** Asked before each press; false leaves the tile where it is. */
  mayDrag(): boolean;
  areas(): RoomAreas | undefined;
  drop(tile: Rect): void;
  resized(tile: Rect): void;
}

/** Pulls a tile about, and changes its size by the handles around it. */
export function useTileGestures(tile: Readonly<ShallowRef<HTMLElement | null>>, gestures: Gestures) {
  /** The tile's place while a handle is held. */
  const held = shallowRef<Rect>();
  const isDragging = shallowRef(false);
  let dragger: VideoDragger | undefined;

  onMounted(() => {
    const made = new VideoDragger(tile.value!);
    made.on('beforePointerDown', ({ button }) => (made.isEnabled = button === 0 && gestures.mayDrag()));
    made.on('dragStart', () => (isDragging.value = true));
    made.on('dragEnd', ({ left, top }) => {
      isDragging.value = false;
      const { offsetWidth: width, offsetHeight: height } = made.element;
      gestures.drop({ left, top, width, height });
    });
    dragger = made;
  });
  onBeforeUnmount(() => dragger?.destroy());

  function startResize(event: PointerEvent, edges: Edges): void {
    const areas = gestures.areas();
    if (event.button !== 0 || !areas || !tile.value) return;
    const handle = event.currentTarget as HTMLElement;
    handle.setPointerCapture(event.pointerId);
    const box = tile.value.getBoundingClientRect();
    const room = dragger!.container.getBoundingClientRect();
    const { width, height } = box;
    const start = { left: box.left - room.left, top: box.top - room.top, width, height };
    const stops = [
      useEventListener(handle, 'pointermove', (next: PointerEvent) => {
        const travel = { x: next.clientX - event.clientX, y: next.clientY - event.clientY };
        held.value = resize(start, edges, travel, areas);
      }),
      // The handle goes when somebody else takes the tile off the board.
      useEventListener(window, ['pointerup', 'pointercancel'], () => {
        stops.forEach((stop) => stop());
        if (held.value && handle.isConnected) gestures.resized(held.value);
        held.value = undefined;
      }),
    ];
  }

  return { held, isDragging, startResize };
}
