import type { DeviceField } from '@classroom/constants';
import type { SubWindowName } from '@common/pages';
import type { IconName } from '@foundation/icons';
import type { TextKey } from '@foundation/language';

export interface Operation {
  key: DeviceField | 'videoArea' | 'memberList' | 'interaction' | 'windowSelect';
  icon: IconName;
  name: TextKey;
  /* While it is active; the same without them. */
  activeIcon?: IconName;
  activeName?: TextKey;
  /** Why it is refused to a member who isn't on the podium. */
  podiumTip?: TextKey;
  /** A line after it. */
  isLast?: boolean;
  opens?: SubWindowName;
}

/** The status bar's buttons, in their order. */
export const OPERATIONS: readonly Operation[] = [
  {
    key: 'is_forbid_microphone',
    icon: 'mic-disable',
    name: 'c_openMicro',
    activeIcon: 'mic',
    activeName: 'c_closeMicro',
    podiumTip: 'c_useMicroOnstage',
  },
  {
    key: 'is_forbid_camera',
    icon: 'camera-disable',
    name: 'c_openCamera',
    activeIcon: 'camera',
    activeName: 'c_closeCamera',
    podiumTip: 'c_useVideoOnstage',
  },
  { key: 'videoArea', icon: 'video-area', name: 'c_video', isLast: true },
  { key: 'memberList', icon: 'status-member', name: 'c_member', opens: 'bigClassMemberList' },
  { key: 'interaction', icon: 'status-chat', name: 'c_shareChat', opens: 'bigClassInteraction' },
  {
    key: 'windowSelect',
    icon: 'status-selWin',
    name: 'c_newScreenShare',
    isLast: true,
    opens: 'bigClassScreenShareWindowSelect',
  },
];
