import { computed } from 'vue';
import type { Bounds } from '@common/geometry';
import { cameraGrid, cameraStrip, LIVE_CANVAS } from '@common/live-picture';
import { LARGEST_STAGE } from '@common/live-messages';
import type { OnlineUser } from '../../records';
import { isOwn, ownUserId, useMulTeachersModule, useRoomModule, useStatusBarModule } from '../../store';

const percent = (part: number, whole: number) => `${(part / whole) * 100}%`;

function styleOf({ x, y, width, height }: Bounds) {
  return {
    left: percent(x, LIVE_CANVAS.width),
    top: percent(y, LIVE_CANVAS.height),
    width: percent(width, LIVE_CANVAS.width),
    height: percent(height, LIVE_CANVAS.height),
  };
}

/** Whose pictures stand on the stage, and where: laid out as in the picture that viewers get. */
export function useStageTiles() {
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();

  const isCamera = computed(() => bar.uiMode === 'camera');
  const hasStrip = computed(() => room.isRoundTable || teachers.getOnStageCount > 1);

  /** This teacher, also before the server lists him. */
  const own = computed<OnlineUser>(() => {
    const listed = teachers.getOnlineUsers.find(({ user_id }) => isOwn(user_id));
    const { wx_nickname = '', wx_avatar = '' } = room.roomInfo;
    return {
      role_type: room.isHost ? 0 : 1,
      user_type: 0,
      on_stage: 0,
      sort: 0,
      can_switch_camera: 1,
      connect_state: 0,
      connect_type: 0,
      ...listed,
      user_id: ownUserId(),
      user_name: wx_nickname || (listed?.user_name ?? ''),
      avatar: listed?.avatar || wx_avatar,
      // The list follows a press only once the server has answered.
      camera_on: Number(bar.iscameraOn),
      mic_on: Number(bar.micOn),
    };
  });

  const isHostMissing = computed(() => isCamera.value && room.isRoundTable && !teachers.hostEnter);
  const members = computed(() => {
    if (!hasStrip.value) return isCamera.value ? [own.value] : [];
    if (isHostMissing.value) return [];
    const onStage = teachers.getOnStageUsers.slice(0, LARGEST_STAGE);
    return onStage.map((user) => (isOwn(user.user_id) ? own.value : user));
  });

  const tiles = computed(() => {
    const places = (isCamera.value ? cameraGrid : cameraStrip)(members.value.length);
    return (
      members.value
        .map((user, index) => ({ user, style: styleOf(places[index]!) }))
        // A picture that moves in the page stops for a moment, so another order changes the places alone.
        .sort((one, other) => one.user.user_id.localeCompare(other.user.user_id))
    );
  });

  /** Else the own picture stands beside the stage. */
  const hasOwn = computed(() => members.value.includes(own.value));

  return { isCamera, hasStrip, own, hasOwn, tiles, isHostMissing };
}
