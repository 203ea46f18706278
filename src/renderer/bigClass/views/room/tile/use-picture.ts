/*
 * Ties one member's video to an element, from mounting to unmounting. The own camera follows the
 * member's camera ban, others follow the service's `start-remote-view` event, and both draw
 * through `render`. Going onto the board or back switches the quality.
 */
import { onBeforeUnmount, onMounted, onScopeDispose, watch, type ShallowRef } from 'vue';
import { usePersonalInfoModule } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { TerminalNames } from '@foundation/constants';
import { useClassroom } from '../../../page';

type Member = Readonly<MemberRecord>;

/** Shows a member's camera in an element for as long as it stands in the page. */
export function usePicture(view: Readonly<ShallowRef<HTMLElement | null>>, member: () => Member): void {
  const { quorvoTrtc } = useClassroom().services;
  // Read once, as is `isOwn`: the component must be made anew for another member.
  const userId = member().user_id;
  const isOwn = userId === usePersonalInfoModule().getSelfUserId;
  const isPhone = () => {
    const { terminal_type: terminal } = member();
    return terminal === TerminalNames.android || terminal === TerminalNames.iphone;
  };

  const render = () => view.value && quorvoTrtc.renderVideo(member(), view.value);
  onMounted(render);

  /** The picture on the board is large, so it is sent and fetched in another quality. */
  function fitQuality(isOnBoard: boolean): void {
    if (isOwn && isOnBoard) quorvoTrtc.bigVideoEncoderChanged();
    else if (isOwn) quorvoTrtc.smallVideoEncoderChanged();
    else if (!isPhone()) return;
    else if (isOnBoard) quorvoTrtc.setRemoteVideoStreamTypeBig(userId);
    else quorvoTrtc.setRemoteVideoStreamTypeSmall(userId);
  }
  // Runs on changes only, so a tile that is mounted while on the board doesn't switch the quality
  // by itself.
  watch(() => Boolean(member().on_board), fitQuality);

  if (isOwn) {
    watch(
      () => member().is_forbid_camera,
      (isForbidden) => (isForbidden ? quorvoTrtc.stopLocalPreview() : render()),
    );
  } else {
    // The event comes for other members too, hence the check of the id. What `on` returns is
    // called when the scope ends.
    onScopeDispose(
      quorvoTrtc.on('start-remote-view', (id, isAvailable) => {
        if (id !== userId) return;
        if (isAvailable) render();
        else quorvoTrtc.stopRemoteView(userId);
      }),
    );
  }

  // For the own tile the sound stops along with the preview.
  onBeforeUnmount(() => {
    if (!isOwn) {
      quorvoTrtc.stopRemoteView(userId);
      return;
    }
    quorvoTrtc.stopLocalPreview();
    quorvoTrtc.stopLocalAudio();
  });
}
