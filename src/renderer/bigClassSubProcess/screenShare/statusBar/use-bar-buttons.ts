/*
 * Decides what a press on one of the bar's buttons does, and whether the button looks active.
 * Device keys take their state from the user's own record, and a press on them goes to the class
 * as an order. The other keys flip a flag in `opened` and then send a message about the window
 * concerned. These flags are this window's own record of what is open, so the hide events
 * registered here correct them when a window closes by other means, and `reset` puts them all back
 * at once.
 */
import { computed, reactive } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { subWindowIpc as ipc } from '@classroom/bridge';
import { isDeviceField, MEMBER_ORDERS } from '@classroom/constants';
import { microphoneProblem, microphoneText } from '@classroom/lesson/microphone-problem';
import { usePersonalInfoModule, useStudentModule } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { isOwnRoleTeacher } from '@common/roles';
import { WINDOW_SIZES } from '@common/window-sizes';
import { t } from '@foundation/language';
import { pickerPlace } from './bar-bounds';
import type { Operation } from './operations';
import type { BarNotices } from './use-bar-notices';

const PICKER = 'bigClassScreenShareWindowSelect';
/** Below the folded faces. */
const TOP = WINDOW_SIZES.statusBar.height + 120;

type Toggle = 'videoArea' | 'memberList' | 'interaction' | 'windowSelect';

/** The own devices, and the windows that the sharer opens beside his share. */
export function useBarButtons({ showToast }: Pick<BarNotices, 'showToast'>) {
  const self = usePersonalInfoModule();
  const opened = reactive<Record<Toggle, boolean>>({
    videoArea: true,
    memberList: false,
    interaction: false,
    windowSelect: false,
  });
  const chat = useStudentModule();
  /** "" while there is nothing to read, or the talk is in view. */
  const unread = computed(() => (opened.interaction ? '' : chat.unreadText));
  const isOnPodium = computed(() => isOwnRoleTeacher(self.role) || Boolean(self.userInfo.on_platform));

  // False for every other button, so a comparison with 'missing' simply fails there.
  const problemOf = ({ key }: Operation) =>
    key === 'is_forbid_microphone' && microphoneProblem(Boolean(self.userInfo[key]));

  // The device fields say "forbidden", so they are negated: is_forbid_camera = 1 means that the
  // camera button is not active.
  function isActive({ key }: Operation): boolean {
    return isDeviceField(key) ? !self.userInfo[key] : opened[key];
  }

  function operate(operation: Operation): void {
    const { key, podiumTip, opens } = operation;
    // The podium comes first: a member off the podium gets that tip even when his microphone is
    // missing, too. Of the microphone's problems only 'missing' stops the press; with another one
    // the order still goes out.
    if (podiumTip && !isOnPodium.value) {
      showToast({ message: t(podiumTip) });
    } else if (problemOf(operation) === 'missing') {
      showToast({ type: 'warning', message: microphoneText('missing') });
    } else if (isDeviceField(key)) {
      const { kind: type } = MEMBER_ORDERS[key];
      const userInfo = self.userInfo as MemberRecord;
      // The flag is the new value of the "forbidden" field: pressing an active microphone (field
      // 0) sends 1, pressing a forbidden one sends 0.
      const data = { flag: isActive(operation) ? 1 : 0, userInfo } as const;
      ipc.notifyBigClassRenderer('user-module-update', { type, data });
    } else {
      // Flipped before anything is sent, so the calls below already read the state that is wanted.
      opened[key] = !opened[key];
      if (key === 'videoArea') showVideos(opened.videoArea);
      else if (key === 'windowSelect') togglePicker(opened.windowSelect);
      else if (opens) {
        if (key === 'interaction') ipc.notifyBigClassRenderer('interaction-hide', opened.interaction);
        const { width } = WINDOW_SIZES[key === 'interaction' ? 'interaction' : 'memberList'];
        // The middle belongs to what is shared: these windows stand in the class's picture, too.
        const data = { x: screen.width - width, y: TOP, boundsFollowBigClass: false };
        // The order is to toggle and names no target state, so `opened` has to agree with the real
        // window before each press. The hide events below keep it so.
        ipc.setBigClassDisplayWindow(opens, { type: 'toggle', data });
      }
    }
  }

  // Sets the flag itself although `operate` has flipped it already, because the event
  // "big-class-hide" comes here directly.
  function showVideos(isVisible: boolean): void {
    opened.videoArea = isVisible;
    ipc.setDisplayWindow('bigClass', isVisible);
    ipc.notifyBigClassRenderer('big-class-hide', isVisible);
  }

  function togglePicker(isOpen: boolean): void {
    const place = { bounds: pickerPlace(), boundsFollowBigClass: false };
    const request = { ...place, from: 'StatusBar' } as const;
    if (isOpen) ipc.sendToTargetWindow(PICKER, 'window-select-show', { ...request, mode: 'single' });
    else ipc.sendToTargetWindow(PICKER, 'window-select-hide', request);
  }

  /** The room closes these windows when a share begins and when it ends. */
  const reset = () =>
    Object.assign(opened, { videoArea: true, memberList: false, interaction: false, windowSelect: false });

  endWithScope(
    ipc.registerIpcEvent('big-class-hide', () => showVideos(false)),
    ipc.registerIpcEvent('member-list-hide', () => void (opened.memberList = false)),
    ipc.registerIpcEvent('interaction-hide', () => void (opened.interaction = false)),
    ipc.registerIpcEvent('window-select-hide', () => void (opened.windowSelect = false)),
  );

  return { unread, isOnPodium, isActive, problemOf, operate, reset };
}
