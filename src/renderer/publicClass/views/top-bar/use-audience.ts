/*
 * Keeps the heat, views and likes of a live in the room store and returns them ready to show. Once
 * the room's data is there, heat and likes are requested; from then on messages change the same
 * store fields, from which the computed results follow. Messages and answers can arrive in any
 * order, so several updates let a number grow but not fall.
 */
import { computed, watch } from 'vue';
import { numbersOf } from '@common/wire-numbers';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { insist } from '@foundation/http';
import { usePublicClass } from '../../page';
import { shopCommands } from '../../services/api';
import { useRoomModule } from '../../store';

const LIKES = 104;
const LIKES_UNIT = 10_000;

const readCounts = numbersOf<{ pv?: number; num?: number; content_type?: number }>(
  'pv',
  'num',
  'content_type',
);
/**
 * The flags may be numbers or numeric strings; a missing one becomes NaN and counts as off.
 */
const isOn = (value: unknown) => Number(value) > 0;

/** Heat, views and likes: asked once, then told by messages. */
export function useAudience() {
  const { services, ipc } = usePublicClass();
  const { quorvoTim } = services;
  const room = useRoomModule();

  function readNotice(content: unknown): void {
    try {
      // The content is JSON in URI encoding. Decoding or parsing throws on malformed content,
      // which is logged so that the listener survives.
      const { pv = 0, num, content_type } = readCounts(JSON.parse(decodeURIComponent(String(content))));
      // A lower count is an older one and is passed over. A message that raises the views isn't
      // read for likes as well.
      if (pv > Number(room.roomInfo.view_count)) room.roomInfo.view_count = pv;
      else if (content_type === LIKES) {
        // Without a number this compares with 0 and leaves the total as it was.
        room.likeInfo.totalLike = Math.max(room.likeInfo.totalLike, num || 0);
      }
    } catch (error) {
      ipc.logFailure(error);
    }
  }

  endWithScope(
    quorvoTim.on('change_heat_num', (heat) => room.setLiveHot(heat)),
    quorvoTim.on('change_like_num', (likes) => (room.likeInfo.totalLike = likes)),
    quorvoTim.on('add_people_count', () => {
      // The stored count may be a string, and "12" + 1 would give "121".
      room.roomInfo.view_count = Number(room.roomInfo.view_count) + 1;
    }),
    quorvoTim.on('onCustomGroupNotify', readNotice),
  );

  async function loadLikes(): Promise<void> {
    const { thumb_switch, thumb_count } = await insist(() => shopCommands.getThumbCount());
    // Likes told by message while the request was running may exceed its answer, so the larger
    // number stays.
    const totalLike = Math.max(room.likeInfo.totalLike, Number(thumb_count) || 0);
    room.likeInfo = { isShow: thumb_switch === 1, totalLike };
  }
  async function loadHeat(): Promise<void> {
    if (isOn(room.roomInfo.is_heat_on))
      room.setLiveHot(Number(await insist(() => shopCommands.getLiveHeat())) || 0);
  }
  // Immediate, because the room may be ready before this is called.
  watch(
    () => room.roomInfoReady,
    (isReady) => {
      if (!isReady) return;
      // Each request has its own catch, so one failing doesn't keep the other's number away.
      loadLikes().catch(ipc.logFailure);
      loadHeat().catch(ipc.logFailure);
    },
    { immediate: true },
  );

  return {
    /** Each is undefined while the shop doesn't show it. */
    heat: computed(() => (isOn(room.roomInfo.is_heat_on) ? room.getLiveHot : undefined)),
    views: computed(() =>
      isOn(room.roomInfo.is_show_view_count) ? Number(room.roomInfo.view_count ?? 0) : undefined,
    ),
    likes: computed(() => {
      const { isShow, totalLike } = room.likeInfo;
      if (!isShow) return undefined;
      // 9999 stays a number, while 12345 is shown as "1.23w".
      return totalLike < LIKES_UNIT ? totalLike : `${(totalLike / LIKES_UNIT).toFixed(2)}w`;
    }),
  };
}
