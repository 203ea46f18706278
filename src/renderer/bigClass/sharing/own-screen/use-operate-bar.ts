import { computed, ref, watch } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ScreenShareEnums } from '@classroom/constants';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useScreenShareModule,
  useUsersModule,
  type OperateBarStatus,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import type { Size } from '@common/geometry';
import {
  FOLDED_BIG_CLASS_SIZES,
  LEAST_SUB_WINDOW_HEIGHT,
  WINDOW_GAP,
  WINDOW_SIZES,
} from '@common/window-sizes';
import { SystemInfo } from '@foundation/settings';
import { painted } from '@foundation/utilities/painted';
import { throttle } from '@foundation/utilities/rate-limits';
import type { UserVolume } from '@platform/av-engine';
import { useClassroom } from '../../page';

const { operateBar } = ScreenShareEnums;
const VOLUME_PACE_MS = 3000;
/** Between the status bar at the screen's edge and the videos below it. */
const GAP = { mac: 23, other: 10 };
/** Sizes that don't depend on the number of videos. */
const KEYS: Partial<Record<OperateBarStatus, string>> = { minimize: '0x0', regular: '1x1' };
const MOST_IN_A_ROW = 9;
const MOST_NAMED = 2;

/** Rows "x" videos in a row. */
export function stripKey(videos: number): string {
  return videos <= MOST_IN_A_ROW ? `1x${videos}` : `2x${Math.ceil(videos / 2)}`;
}

/** On a low screen the strip shrinks in its shape: discussion and members find room between it and the end. */
export function stripSize(key: string, room: number): Size | undefined {
  const size = FOLDED_BIG_CLASS_SIZES[key];
  if (!size) return undefined;
  const most = Math.max(room - WINDOW_GAP - LEAST_SUB_WINDOW_HEIGHT, FOLDED_BIG_CLASS_SIZES['0x0']!.height);
  const scale = Math.min(1, most / size.height);
  return { width: Math.round(size.width * scale), height: Math.round(size.height * scale) };
}

/** The loudest users, at most two; a single user counts whatever his volume is. */
export function loudest(volumes: readonly UserVolume[], ownId: string): string[] {
  const heard = volumes.length === 1 ? volumes : volumes.filter(({ volume }) => volume > 0);
  return heard
    .toSorted((one, other) => other.volume - one.volume)
    .slice(0, MOST_NAMED)
    .map(({ userId }) => userId || ownId);
}

/** While the own screen is shared the room is a strip of videos below the status bar. */
export function useOperateBar() {
  const { services, ipc } = useClassroom();
  const share = useScreenShareModule();
  const members = useOperateAuthModule();

  const isShown = computed(() => share.getIsOpenScreenCapture && share.getIsSelfScreenSharing);
  const videoCount = computed(() => members.getTeacherList.length + members.getNewOnPlatformList.length);
  const talkingUsers = ref<{ userId: string; userName: string }[]>([]);
  let isDisplayed = true;

  const sizeKey = () => KEYS[share.getOperateBarStatus] ?? stripKey(videoCount.value);

  /** At the screen's edge: what is shared stands in the middle. */
  function setSize(): void {
    // Another source is being chosen, in the window's full size.
    if (services.quorvoTrtc.screens.isChoosingScreen) return;
    const y = WINDOW_SIZES.statusBar.height + (SystemInfo.isMac() ? GAP.mac : GAP.other);
    const size = stripSize(sizeKey(), screen.availHeight - y);
    if (!size) {
      ipc.setDisplayWindow('bigClass', isDisplayed);
      return;
    }
    const x = Math.max(0, screen.width - size.width);
    ipc.setDisplayWindow('bigClass', isDisplayed, { ...size, x, y });
  }

  function operate(action: OperateBarStatus | 'close'): void {
    if (action === 'close') {
      isDisplayed = false;
      ipc.setDisplayWindow('bigClass', false);
      ipc.sendToTargetWindow('bigClassScreenShareStatusBar', 'big-class-hide', false);
      return;
    }
    share.commit('setOperateBarStatus', action);
    setSize();
  }

  const sourceKind = () => share.getCurrentSharingUserDetail.selectTabType;
  watch([isShown, sourceKind], ([isSharing, kind], [wasSharing]) => {
    if (!isSharing || !wasSharing) isDisplayed = true;
    if (!isSharing) return;
    // The class sees a whole screen with this window on it.
    if (kind === 'screen') share.commit('setOperateBarStatus', operateBar.minimize);
    if (wasSharing) {
      setSize();
      return;
    }
    // The room shows nothing by then: its window would shrink around an old picture.
    void painted().then(() => {
      if (!isShown.value) return;
      ipc.screenShareStart();
      setSize();
    });
  });
  watch(videoCount, () => {
    if (isShown.value && share.getOperateBarStatus === operateBar.maximize) setSize();
  });
  // The window was large while another source was chosen.
  const shrink = () => isShown.value && setSize();

  const hear = throttle((volumes: UserVolume[]) => {
    if (!isShown.value) return;
    const ids = loudest(volumes, usePersonalInfoModule().getSelfUserId);
    const nameOf = (userId: string) => findMember(useUsersModule().users, userId)?.user_name ?? '';
    talkingUsers.value = ids.map((userId) => ({ userId, userName: nameOf(userId) }));
    const first = ids[0] ?? useClassGlobalModule().getNewTeacher?.user_id ?? '';
    if (first !== share.getCurrentTalkingFirstUserId) share.commit('setCurrentTalkingUser', first);
  }, VOLUME_PACE_MS);

  endWithScope(
    services.quorvoTrtc.screens.on('on-screen-capture-started', shrink),
    services.quorvoTrtc.screens.on('on-screen-capture-cancelled', shrink),
    services.quorvoTrtc.on('on-users-voice-volume', (volumes) => void hear(volumes)),
    ipc.registerIpcEvent('big-class-hide', (isVisible) => {
      isDisplayed = isVisible;
      if (isShown.value) setSize();
    }),
  );

  return { isShown, talkingUsers, operate };
}
