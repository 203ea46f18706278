import { computed } from 'vue';
import type { IconName } from '@foundation/icons';
import { t, type TextKey } from '@foundation/language';
import { confirm } from '@foundation/ui';
import { usePublicClass } from '../../page';
import type { RoomInfo } from '../../records';
import { useInteractionModule, useMeetingListModule, usePublicClassStore, useRoomModule } from '../../store';

interface Tool {
  label: TextKey;
  icon: IconName;
  /** Switched on for each live by the shop's administrator. */
  switch?: keyof RoomInfo;
  isOffered(): boolean;
  open(): void;
}

/** What the room's record and the kind of the live offer, in the order of the menu. */
export function useTools() {
  const { ipc } = usePublicClass();
  const live = usePublicClassStore();
  const room = useRoomModule();

  const all: readonly Tool[] = [
    {
      label: 'l_wheatManagement',
      icon: 'connect',
      isOffered: () => !live.isDaviv,
      open() {
        const list = useMeetingListModule();
        list.showMeetingList = !list.showMeetingList;
      },
    },
    {
      label: 'l_attendance',
      icon: 'signin-launch',
      switch: 'is_sign_in_on',
      isOffered: () => !live.isDaviv && !live.isEnterprise,
      open: () => void (useInteractionModule().isShowSignIndexPopup = true),
    },
  ];

  const isOff = (tool: Tool) => tool.switch !== undefined && room.roomInfo[tool.switch] !== 1;
  const tools = computed(() =>
    all.filter((tool) => tool.isOffered()).map((tool) => ({ ...tool, isOff: isOff(tool) })),
  );

  /** The administrator switches it on, on the live's page of the console. */
  async function explainOff(name: string): Promise<void> {
    const answer = await confirm({
      title: t('l_functionDisable', { function: name }),
      message: t('l_toOpenFunction', { function: name }),
      confirmText: t('l_openFunction'),
      moreText: t('l_viewIntro'),
    }).catch(() => 'cancelled' as const);
    if (answer === 'cancelled') return;
    if (answer === 'moreButtonClick') {
      ipc.openExternal(ipc.getServiceAddress('helpCenter'));
      return;
    }
    const { protocol, hostname } = ipc.getConfig('admin', 'protocol', 'hostname');
    const id = encodeURIComponent(room.roomInfo.alive_id ?? '');
    ipc.openExternal(`${protocol}://${hostname}/live#/detail?id=${id}`);
  }

  function open(tool: Tool): void {
    if (isOff(tool)) void explainOff(t(tool.label));
    else tool.open();
  }

  return { tools, open };
}
