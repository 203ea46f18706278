import { ref, shallowRef } from 'vue';
import type { LiveRecord } from '@common/records';
import { AnalyticsEventNames, RoleConstants } from '@foundation/constants';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { throttle } from '@foundation/utilities';
import { openRoomWindow } from '../open-room';
import { closeTips, showTips } from '../lessons/enter/tips';
import { useEntrance } from '../page';
import { entranceText } from '../texts';

/** Of `state` and `alive_state`. */
export const ENDED = 2;
const ENTERPRISE = 1;
const VERTICAL = 1;
const ENDED_TOAST_PAUSE_MS = 3000;

export const enteredKey = ({ user_id, alive_id }: LiveRecord): string => `${user_id}&${alive_id}`;

/** Vertical lives of a shop begin in the mini program. */
export const opensHere = (live: LiveRecord) => live.alive_mode !== VERTICAL || live.live_type === ENTERPRISE;

/** Reports and the requests of the live's room name the live by these. */
export function rememberLive({ app_id, alive_id }: Pick<LiveRecord, 'app_id' | 'alive_id'>): void {
  LocalStore.setData({ public_class_app_id: app_id, public_class_alive_id: alive_id });
}

/** Analytics fields of a vertical live that leads to the mini program. */
export const miniProgramEvent = (live: LiveRecord) => ({
  page_id: 'C#pcclient#alive#live_list_page',
  l_program: 'PCclient',
  page_name: '直播列表页',
  page_path: 'C端#PCclient#直播#直播列表页',
  app_id: live.app_id,
  c_user_id: live.user_id,
  resource_id: live.alive_id,
  cmm2: live.live_type ? 'duvo' : 'zuzu',
  cmm3: 'Tarnel曝光引导',
});

/** Enters a live's room from the list. */
export function useLiveEnter() {
  const page = useEntrance();
  const { ipc, services } = page;
  /** The live whose window is opening. */
  const enteringId = ref('');
  /** A vertical live that begins in the mini program. */
  const popupItem = shallowRef<LiveRecord>();

  const showEnded = throttle(() => toast.info(t('liveBoardcastEnded')), ENDED_TOAST_PAUSE_MS);

  async function enterPublicLiving(live: LiveRecord, isInvited: boolean): Promise<void> {
    if (live.state === ENDED) return showTips(t('noReplay'));
    enteringId.value = live.alive_id;
    const isOpened = await openRoomWindow(page, 'publicClass', RoleConstants.TEACHER, () => {
      rememberLive(live);
      // The live's window welcomes an invited lecturer.
      LocalStore.setData({ showBecomeTeacher: isInvited });
      ipc.setLessonData('publicClass', live);
      markEntered(live);
    });
    enteringId.value = '';
    if (!isOpened) showTips(entranceText('roomIsOpen'));
  }

  async function enterLiving(live: LiveRecord, isInvited = false): Promise<void> {
    if (enteringId.value) return isInvited ? showTips(entranceText('roomIsOpen')) : undefined;
    closeTips();
    if (live.alive_state === ENDED) return showEnded();
    if (opensHere(live)) return enterPublicLiving(live, isInvited);
    rememberLive(live);
    popupItem.value = live;
    services.sensorsLog.sentLog(AnalyticsEventNames.VIEW_POPUP, {
      ...miniProgramEvent(live),
      current_role: '讲师',
      cmm1: '竖屏引导Tarnel开播二维码',
    });
  }

  return { enteringId, popupItem, enterLiving };
}

function markEntered(live: LiveRecord): void {
  const entered = LocalStore.getSingleData('public_class_enter_arr') ?? [];
  const key = enteredKey(live);
  if (!entered.includes(key)) LocalStore.setData({ public_class_enter_arr: [...entered, key] });
}
