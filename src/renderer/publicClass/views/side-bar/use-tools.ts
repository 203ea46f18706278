/*
 * Builds the menu of tools for the current live and opens the chosen one. A fixed list states for
 * each tool when it is offered and what opening does; tools filters that list and adds the marks
 * for new and off, so the menu follows the room's record. Opening first stores that the tool has
 * been seen, then either runs its handler, which mostly sets a field of the interaction store, or
 * explains that its switch is off and leads to the console.
 */
import { CalendarClock, Gift, IdCard, PartyPopper, TicketPercent, Vote } from 'lucide';
import { computed, ref } from 'vue';
import type { Drawing, IconName } from '@foundation/icons';
import { t, type TextKey } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { answerOf } from '@foundation/ui';
import { usePublicClass } from '../../page';
import type { RoomInfo } from '../../records';
import {
  useInteractionModule,
  useMeetingListModule,
  usePublicClassStore,
  useRoomModule,
  type ToolDialog,
  type ToolPage,
} from '../../store';
import ToolOff from './ToolOff.vue';

interface Tool {
  label: TextKey;
  icon?: IconName;
  drawing?: Drawing;
  /** The shop's administrator switches it on for each live; the help has an article about it. */
  switch?: { field: keyof RoomInfo; article: string };
  /** The tool counts as new until it has been opened once in this shop; that is stored under this name. */
  newUntil?: 'vote' | 'quest' | 'livePreview';
  /**
   * Asked anew on each calculation of the menu, so it must read the stores when called and not
   * hold an earlier answer.
   */
  isOffered(): boolean;
  open(): void;
}

/** Tools that the room's record and the kind of the live offer, in the order of the menu. */
export function useTools() {
  const { ipc, services } = usePublicClass();
  const live = usePublicClassStore();
  const room = useRoomModule();
  const interaction = useInteractionModule();

  // The comparison is strict: a field that is missing, '1' or 2 reads as off.
  const isOn = (field: keyof RoomInfo) => room.roomInfo[field] === 1;
  const isSchool = () => !live.isDaviv && !room.isEnterprise;
  const isForForms = () => !room.isSmartCampus && room.roomInfo.alive_mode !== 1;
  // Both helpers return a handler and don't run it yet. Dialogs share the single openTool field,
  // so one replaces another; pages have an entry each in toolPages and can stand side by side.
  const openDialog = (tool: ToolDialog) => () => void (interaction.openTool = tool);
  const openPage = (page: ToolPage) => () => void (interaction.toolPages[page] = '');

  const all: readonly Tool[] = [
    {
      label: 'l_wheatManagement',
      icon: 'connect',
      isOffered: () => !live.isDaviv,
      open: () => useMeetingListModule().toggleShowMeetingList(),
    },
    {
      label: 'l_draw',
      drawing: PartyPopper,
      switch: { field: 'is_prize_on', article: 'draw' },
      // A usual live offers draws even when they are off, so that the teacher can learn about
      // them. With isDaviv the tool appears only once its switch is on: an empty record gives
      // draw- in the first case and nothing in the second.
      isOffered: () => !room.isEnterprise && !room.isInLotteryGray && (!live.isDaviv || isOn('is_prize_on')),
      open: openPage('prize'),
    },
    {
      label: 'l_redPacket',
      drawing: Gift,
      switch: { field: 'is_red_packet_on', article: 'redPacket' },
      isOffered: () =>
        !room.isEnterprise && !room.isInRedPacketGray && (!live.isDaviv || isOn('is_red_packet_on')),
      open: openPage('red_packet'),
    },
    { label: 'l_pickWeek', icon: 'goods', isOffered: () => live.isDaviv, open: openDialog('goods') },
    { label: 'l_coupon', drawing: TicketPercent, isOffered: () => live.isDaviv, open: openDialog('coupon') },
    { label: 'l_pickCard', drawing: IdCard, isOffered: () => live.isDaviv, open: openDialog('card') },
    {
      label: 'l_attendance',
      icon: 'signin-launch',
      switch: { field: 'is_sign_in_on', article: 'attendance' },
      isOffered: isSchool,
      open: () => void (interaction.isShowSignIndexPopup = true),
    },
    {
      label: 'l_quest',
      icon: 'signin-record',
      switch: { field: 'is_open_qus', article: 'qus' },
      newUntil: 'quest',
      isOffered: isForForms,
      open: openPage('questionnaire'),
    },
    {
      label: 'l_vote',
      drawing: Vote,
      switch: { field: 'is_open_vote', article: 'vote' },
      newUntil: 'vote',
      isOffered: isForForms,
      open: openPage('vote'),
    },
    {
      label: 'l_reserve',
      drawing: CalendarClock,
      newUntil: 'livePreview',
      // Unlike votes and questionnaires this doesn't look at alive_mode, so a live with alive_mode
      // 1 loses those two and keeps this one.
      isOffered: () => !room.isSmartCampus && isSchool(),
      open() {
        services.sensorsLogService.click('直播预告', { platform: 'pcclient' });
        interaction.openTool = 'announcedLives';
      },
    },
  ];

  // The shop's id leads the key, as in shop_teacher-vote-newTab, so opening a tool in one shop
  // leaves the stored mark of another alone. The key is built at each call because the room's
  // record can change.
  const keyOf = (name: string) => `${room.roomInfo.app_id}_teacher-${name}-newTab` as const;
  // Reading this reactive set is what makes tools recalculate right after an opening, without
  // counting on LocalStore to announce its change.
  const seen = ref(new Set<string>());
  const isNew = ({ newUntil: name }: Tool) =>
    name !== undefined && !seen.value.has(name) && LocalStore.getData(keyOf(name))[keyOf(name)] !== true;

  /** An enterprise live has its votes and questionnaires without a switch. */
  const isOff = (tool: Tool) => tool.switch !== undefined && !live.isDaviv && !isOn(tool.switch.field);

  // Each entry is a copy with the marks of that moment. The handlers work on copies because they
  // use the stores above and not their own object.
  const tools = computed(() =>
    all
      .filter((tool) => tool.isOffered())
      .map((tool) => ({ ...tool, isNew: isNew(tool), isOff: isOff(tool) && !room.isEnterprise })),
  );

  /** The administrator switches it on, on the live's page of the console. */
  async function explainOff(name: string, article: string): Promise<void> {
    // Handed to the dialog as a callback, so the article can be read while the dialog still waits
    // for its answer.
    const showArticle = () => ipc.openExternal(`${ipc.getServiceAddress('toolHelp')}${article}`);
    // Anything but a truthy answer ends here, without opening the console.
    if (!(await answerOf<boolean>(ToolOff, () => ({ name, showArticle })))) return;
    const { protocol, hostname } = ipc.getConfig('admin', 'protocol', 'hostname');
    const id = encodeURIComponent(room.roomInfo.alive_id ?? '');
    ipc.openExternal(`${protocol}://${hostname}/live#/detail?id=${id}`);
  }

  function open(tool: Tool): void {
    if (tool.newUntil) {
      // The mark is stored before the switch is looked at, so a tool that is off stops counting as
      // new as well once it has been clicked.
      LocalStore.setData({ [keyOf(tool.newUntil)]: true });
      seen.value.add(tool.newUntil);
    }
    if (tool.switch && isOff(tool)) void explainOff(t(tool.label), tool.switch.article);
    else tool.open();
  }

  return { tools, open };
}
