/*
 * Builds the settings menu as a list of items, where a press calls the item's `run`. Some items
 * set `dialog`, which the caller watches to show the matching dialog; the others open a tool, open
 * an address outside the app or leave. The list is built once, at setup, while the address of the
 * help page may still change afterwards.
 */
import { ref, watch } from 'vue';
import type { IconName } from '@foundation/icons';
import type { TextKey } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { usePublicClass } from '../../page';
import { shopCommands } from '../../services/api';
import { usePublicClassStore, useRoomModule } from '../../store';
import { openDeviceTest } from '../devices/use-device-test';
import { openEffects } from '../effects/open-effects';

interface Setting {
  text: TextKey;
  icon: IconName;
  isOffered?: boolean;
  run(): void;
}

/** Items of the settings menu; guests of a round table leave its picture to the host. */
export function useSettings(leave: () => void) {
  const { ipc, services } = usePublicClass();
  const room = useRoomModule();
  const live = usePublicClassStore();
  const dialog = ref<'video' | 'audio' | 'layout' | 'feedback'>();
  watch(
    () => dialog.value === 'feedback',
    () => publicClassReport({ content: '问题反馈' }),
  );

  /** The shop can have a page of its own. */
  let helpCenter = ipc.getServiceAddress('helpCenter');
  // Kept apart because `helpCenter` may be overwritten: it serves where the shop names no link,
  // and where `isDaviv` is set it is opened even if the shop has one.
  const usual = helpCenter;
  // Nobody waits for the link. The help item reads `helpCenter` at the press, so a press before
  // the answer, or after a failed request, opens the usual address.
  shopCommands
    .getHelpCenterLink()
    .then(([link]) => (helpCenter = link || usual))
    .catch(ipc.logFailure);

  function showEffects(): void {
    openEffects();
    services.sensorsLogService.click('设置-选择虚拟背景和美颜');
  }

  function exit(): void {
    publicClassReport({ content: '设置-退出' });
    leave();
  }

  // Read once: a later change of `qualitySwitch` doesn't reach items that are already built.
  const isOffered = room.qualitySwitch;
  const items: Setting[] = [
    { text: 'l_setting', icon: 'video-map', isOffered, run: () => (dialog.value = 'video') },
    { text: 'l_audioSetting', icon: 'mic-volume', isOffered, run: () => (dialog.value = 'audio') },
    { text: 'l_backgroundAndBeauty', icon: 'new-beauty', run: showEffects },
    { text: 'l_windowLayout', icon: 'mixin', isOffered, run: () => (dialog.value = 'layout') },
    { text: 'l_deviceTesting', icon: 'test-result', run: openDeviceTest },
    {
      text: 'l_helpDoc',
      icon: 'tips',
      run: () => ipc.openExternal(live.isDaviv ? usual : helpCenter),
    },
    {
      text: 'l_websiteIntro',
      icon: 'out_link',
      run: () => ipc.openExternal(ipc.getServiceAddress('website')),
    },
    { text: 'l_feedback', icon: 'chat', run: () => (dialog.value = 'feedback') },
    { text: 'l_exit', icon: 'leave-room', run: exit },
  ];
  return { items, dialog };
}
