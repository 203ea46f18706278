import { onMounted, onScopeDispose, shallowRef, type ShallowRef } from 'vue';
import { BOARD_RATIO } from '../../../services/board/board-service';
import type { Rect, RoomAreas } from './places';

const PARTS = ['#live-room', '#live-body', '#content'];

/** Follows where the board is; nothing while it is out of sight. */
export function useRoomAreas(): { areas: Readonly<ShallowRef<RoomAreas | undefined>>; measure(): void } {
  const areas = shallowRef<RoomAreas>();
  const resizing = new ResizeObserver(() => measure());

  function measure(): void {
    const elements = PARTS.map((selector) => document.querySelector<HTMLElement>(selector));
    // The board may be made anew at any time; an element that is observed already stays so.
    for (const element of elements) if (element) resizing.observe(element);
    const [room, body, content] = elements.map((element) => element?.getBoundingClientRect());
    if (!room || !body?.width || !body.height) {
      areas.value = undefined;
      return;
    }
    const within = ({ left, top, width, height }: DOMRect): Rect => ({
      left: left - room.left,
      top: top - room.top,
      width,
      height,
    });
    areas.value = {
      room: within(room),
      body: within(body),
      board: sheetOf(within(content?.width ? content : body)),
    };
  }

  onMounted(measure);
  onScopeDispose(() => resizing.disconnect());
  return { areas, measure };
}

/** The board keeps its shape in the middle of its element. */
function sheetOf({ left, top, width, height }: Rect): Rect {
  const [across, down] = BOARD_RATIO.split(':').map(Number) as [number, number];
  const sheetWidth = Math.min(width, (height * across) / down);
  const sheetHeight = (sheetWidth * down) / across;
  return {
    left: left + (width - sheetWidth) / 2,
    top: top + (height - sheetHeight) / 2,
    width: sheetWidth,
    height: sheetHeight,
  };
}
