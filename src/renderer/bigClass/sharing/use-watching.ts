import { useEventListener } from '@vueuse/core';
import { computed, onScopeDispose, ref, shallowReactive, watch, type Ref } from 'vue';
import { SwitchStatus } from '@classroom/constants';
import {
  usePersonalInfoModule,
  useScreenShareMemberModule,
  useScreenShareModule,
  useUsersModule,
} from '@classroom/store';
import { findMember, isAssistantMember, isStudentMember, isTeacherMember } from '@classroom/store/members';
import { t } from '@foundation/language';
import { VideoStreamType } from '@platform/av-engine/constants';
import { useClassroom } from '../page';

const TIP_MS = 3000;

interface WatchingEvents {
  /** Whether the own share goes on when another one begins. */
  keepsOwn(): Promise<boolean>;
  begin(): void;
  end(): void;
}

/** Shows the screen that another member shares. */
export function useWatching(picture: Ref<HTMLElement | null>, events: WatchingEvents) {
  const { services } = useClassroom();
  const { quorvoTrtc } = services;
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();
  const memberOf = (userId: string) => findMember(useUsersModule().users, userId);

  /** The member who sends a screen now. */
  const senders = shallowReactive(new Set<string>());
  const hasPicture = ref(false);

  const watchedId = computed(() => {
    const sharerId = share.getCurrentSharingUserId;
    const isWatching = share.getIsOpenScreenCapture && sharerId !== self.getSelfUserId;
    return isWatching && senders.has(sharerId) ? sharerId : '';
  });

  watch([watchedId, picture], ([userId, view], [before]) => {
    if (before && before !== userId) quorvoTrtc.screens.stopRemoteSubStreamView(before);
    hasPicture.value = false;
    if (!userId || !view) return;
    quorvoTrtc.screens.startRemoteSubStreamView(userId, view);
    quorvoTrtc.screens.setRemoteSubStreamViewFillMode(userId);
  });

  function isStaff(userId: string): boolean {
    const member = memberOf(userId);
    return Boolean(member && !isStudentMember(member));
  }

  /** Teachers and assistants share with everybody; a student's screen is shown when it is his turn. */
  async function begin(userId: string): Promise<void> {
    senders.add(userId);
    // Of two shares that begin at the same moment the one of several goes on.
    if (!isStaff(userId) || share.getIsMultiShare) return;
    if (share.getIsSelfScreenSharing && ((await events.keepsOwn()) || !senders.has(userId))) return;
    share.commit('setScreenSharingType', 'single');
    share.commit('updateCurrentSharingUserId', userId);
    useScreenShareMemberModule().commit('setPanelState', false);
    events.begin();
  }

  function end(userId: string): void {
    senders.delete(userId);
    if (!share.getIsSingleShare || userId !== share.getCurrentSharingUserId) return;
    const other = [...senders].find(isStaff);
    if (other) return void begin(other);
    share.commit('setScreenSharingType', '');
    share.commit('resetCurrentScreenSharingUser');
    events.end();
  }

  // After a reconnect a screen can arrive before the record of its sender, and one can outlast another share.
  watch(
    () => (share.getIsOpenScreenCapture ? undefined : [...senders].find(isStaff)),
    (userId) => userId && void begin(userId),
  );

  const stops = [
    quorvoTrtc.screens.on('start-subStream-view', (userId) => void begin(userId)),
    quorvoTrtc.screens.on('stop-subStream-view', end),
    quorvoTrtc.on('onFirstVideoFrame', (userId, streamType) => {
      const isScreen = streamType === VideoStreamType.TRTCVideoStreamTypeSub;
      if (isScreen && userId === watchedId.value) hasPicture.value = true;
    }),
  ];

  /* The sharer's name stands below the screen for a moment, and again when the pointer moves. */

  const watchedName = computed(() => {
    const member = memberOf(share.getCurrentSharingUserId);
    if (!member) return '';
    if (isTeacherMember(member)) return t('c_teacher2');
    return `${isAssistantMember(member) ? t('ta') : ''}“${member.user_name}”`;
  });
  const tip = computed(() => {
    const isFollower = share.getControllerId !== self.getSelfUserId || share.getIsSingleShare;
    const isShown = share.getIsMoveOnSharing && isFollower && watchedId.value && watchedName.value;
    const isAgreed = share.getIsSingleShare || share.getCurrentSwitchStatus === SwitchStatus.fulfilled;
    return isShown && isAgreed ? `${t('c_watching')}${watchedName.value}${t('c_screen')}` : '';
  });

  let timer: ReturnType<typeof setTimeout> | undefined;
  function showTip(): void {
    if (!share.getIsOpenScreenCapture) return;
    clearTimeout(timer);
    if (!share.getIsMoveOnSharing) share.commit('setIsMoveOnSharing', true);
    timer = setTimeout(() => share.commit('setIsMoveOnSharing', false), TIP_MS);
  }
  useEventListener(window, 'mousemove', showTip, { passive: true });
  watch([watchedName, watchedId], showTip);

  onScopeDispose(() => {
    clearTimeout(timer);
    stops.forEach((stop) => stop());
  });

  return {
    watchedId,
    tip,
    /** Somebody shares, and nothing of it has arrived yet. */
    isWaiting: computed(() => {
      const isAgreed = share.getIsSingleShare || share.getCurrentSwitchStatus === SwitchStatus.fulfilled;
      return isAgreed && share.getHasSomeoneSharing && !hasPicture.value;
    }),
  };
}
