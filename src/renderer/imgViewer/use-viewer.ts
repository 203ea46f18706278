/*
 * Keeps the state of one shown picture and changes it on messages, buttons and pointer events. An
 * address arrives through show, which resets everything; loaded then supplies the natural size,
 * and until that happens zoom steps are ignored. Zoom and rotation feed the computed sizes, which
 * in turn limit how far a drag can move the picture. Both message listeners end with the
 * surrounding effect scope, so useViewer has to be called inside one.
 */
import { computed, onScopeDispose, ref } from 'vue';
import type { Size } from '@common/geometry';
import { isTooLarge } from '@common/plain-pictures';
import { BridgeBase } from '@foundation/bridge';
import { AREA, BOX, fit, limited, MOST_ZOOM, zoomed } from './picture';

/** As long as the animation of a zoom step; clicks meanwhile are ignored. */
const ZOOM_MS = 300;
const CENTRE = { x: BOX.width / 2, y: BOX.height / 2 };

/** The picture that the live sends to this window: zoom, rotation and position. */
export function useViewer() {
  const ipc = new BridgeBase();
  const address = ref('');
  const hasFailed = ref(false);
  const fitted = ref<Size>();
  const zoom = ref(1);
  const degrees = ref(0);
  const place = ref(CENTRE);
  const isDragging = ref(false);
  let grip = { x: 0, y: 0 };
  // Makes the first step pass the time check whatever the clock says.
  let lastZoom = -Infinity;

  const size = computed(() => ({
    width: (fitted.value?.width ?? 0) * zoom.value,
    height: (fitted.value?.height ?? 0) * zoom.value,
  }));
  /** As seen on the screen, after the rotation. */
  const seenSize = computed(() => {
    const { width, height } = size.value;
    // Rotation comes in quarter turns, so at 90 or 270 degrees width and height change places.
    return degrees.value % 180 === 0 ? { width, height } : { width: height, height: width };
  });

  /** The picture that is shown already keeps its zoom, rotation and position; one that failed is tried again. */
  function show(next: string): void {
    if (next === address.value && !hasFailed.value) return;
    address.value = next;
    hasFailed.value = false;
    fitted.value = undefined;
    zoom.value = 1;
    degrees.value = 0;
    place.value = CENTRE;
    isDragging.value = false;
  }

  function close(): void {
    // An empty address resets the state, so the same picture sent again later starts afresh.
    show('');
    ipc.send('closeImgViewer');
  }

  function step(direction: 'in' | 'out'): void {
    const now = performance.now();
    // An ignored click doesn't touch lastZoom, so quick clicking can't prolong the wait.
    if (!fitted.value || now - lastZoom < ZOOM_MS) return;
    lastZoom = now;
    zoom.value = zoomed(zoom.value, direction);
    place.value = CENTRE;
  }

  onScopeDispose(ipc.registerIpcEvent('sendImgUrlToImgViewer', show));
  onScopeDispose(ipc.registerIpcEvent('closeRequest', close));

  return {
    source: computed(() => address.value && window.shell.fileUrl(address.value)),
    hasFailed,
    fitted,
    zoom,
    degrees,
    place,
    size,
    isDragging,
    canEnlarge: computed(() => Boolean(fitted.value) && zoom.value < MOST_ZOOM),
    canNarrow: computed(() => zoom.value > 1),
    close,
    enlarge: () => step('in'),
    narrow: () => step('out'),
    rotate: () => void (degrees.value += 90),
    loaded(natural: Size): void {
      // Setting hasFailed also lets show accept the same address again.
      if (isTooLarge(natural)) hasFailed.value = true;
      else fitted.value = fit(natural);
    },

    press({ clientX, clientY }: { clientX: number; clientY: number }): void {
      // At zoom 1 no drag begins, and move does nothing without one.
      if (zoom.value === 1) return;
      isDragging.value = true;
      // The distance from the picture's centre to the pointer. With the centre at 376 and a press
      // at 500 it is 124; moving to 520 then asks for 396, so the picture doesn't jump under the
      // pointer.
      grip = { x: clientX - place.value.x, y: clientY - place.value.y };
    },
    move({ clientX, clientY }: { clientX: number; clientY: number }): void {
      if (!isDragging.value) return;
      // The limits need the size after rotation, since x and y are screen directions.
      place.value = {
        x: limited(clientX - grip.x, seenSize.value.width, AREA.width),
        y: limited(clientY - grip.y, seenSize.value.height, AREA.height),
      };
    },
    release: () => void (isDragging.value = false),
  };
}
