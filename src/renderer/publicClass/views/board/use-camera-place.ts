/*
 * Measures where the presenter's camera picture covers the page, so that the view can mark that
 * place. The first computed value asks livePicture for the streams' bounds and keeps page and
 * camera if they overlap; the second turns them into CSS percentages of the page. Both give
 * undefined when there is nothing to mark.
 */
import { computed } from 'vue';
import type { Bounds } from '@common/geometry';
import { livePicture } from '@common/live-picture';
import { useMulTeachersModule, usePictureModule, useRoomModule, useStatusBarModule } from '../../store';

/**
 * A camera 480 wide on a page 1920 wide gives 25%.
 */
const percent = (part: number, whole: number) => `${(part / whole) * 100}%`;

/** The part of a page that viewers can't see, because the presenter's own picture lies over it. */
export function useCameraPlace() {
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const picture = usePictureModule();

  const covered = computed<{ page: Bounds; camera: Bounds } | undefined>(() => {
    // A colleague's picture and a shared screen have no place to mark on this page.
    if (!picture.isMine || picture.seen?.kind === 'screen') return undefined;
    const { appendStreamId, ...layout } = bar.getUpdateTemplateParam;
    const template = { ...layout, appendStreamId: appendStreamId ?? '', isRoundTable: room.isRoundTable };
    const streams = livePicture(template, teachers.onlineUsers);
    const page = streams.find(({ kind }) => kind === 'board')?.bounds;
    const camera = streams.find(({ kind }) => kind === 'camera')?.bounds;
    if (!page || !camera) return undefined;
    // Edges that merely touch count as beside: a page from 0 to 1440 isn't covered by a camera
    // that begins at 1440.
    const isBeside =
      camera.x >= page.x + page.width ||
      camera.x + camera.width <= page.x ||
      camera.y >= page.y + page.height ||
      camera.y + camera.height <= page.y;
    return isBeside ? undefined : { page, camera };
  });

  return computed(() => {
    if (!covered.value) return undefined;
    const { page, camera } = covered.value;
    // Offsets count from the page's own corner, because the page needn't begin at the picture's
    // edge.
    return {
      left: percent(camera.x - page.x, page.width),
      top: percent(camera.y - page.y, page.height),
      width: percent(camera.width, page.width),
      height: percent(camera.height, page.height),
      // The tools stand in the middle of the page's side.
      alignItems: camera.y > page.y ? 'end' : 'start',
    };
  });
}
