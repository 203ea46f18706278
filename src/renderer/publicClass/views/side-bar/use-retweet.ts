import { whenever } from '@vueuse/core';
import { computed, onScopeDispose, ref, watch } from 'vue';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { isConfirmed, toast, type Toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { liveCommands } from '../../services/api';
import { useRoomModule, useStatusBarModule } from '../../store';
import { sideBarText } from './texts';
import { webAddress } from './web-view';

const GUIDE_KEY = 'liveroom_show_retweetGuide';
/** On a small screen it stands over the live's title. */
const GUIDE_MS = 10_000;
/** Tasks that wait for the other side, or run there. */
const WAITING_TASKS = [0, 1];

/** The live can be sent on to WeChat Channels. The platform's own page sets that up. */
export function useRetweet() {
  const { services, ipc } = usePublicClass();
  const room = useRoomModule();
  const showWebView = ref(false);
  const errorTip = ref(false);
  let notice: Toast | undefined;

  const url = computed(() => {
    const { liveComponent } = ipc.getConfig('publicClass', 'liveComponent');
    const id = encodeURIComponent(room.roomInfo.app_id ?? '');
    return webAddress(`${liveComponent}/retweetVideo?app_id=${id}`);
  });

  // A notice, for a popup beside the entry would cover the own picture and its buttons.
  whenever(
    () => url.value && useStatusBarModule().defaultDeviceTestEnd,
    () => {
      if (LocalStore.getData(GUIDE_KEY)[GUIDE_KEY] === true) return;
      toast.info(sideBarText('retweetGuide'), {
        button: t('c_iKnow'),
        duration: GUIDE_MS,
        onClose: () => LocalStore.setData({ [GUIDE_KEY]: true }),
      });
    },
    { immediate: true, once: true },
  );

  function openWebView(): void {
    notice?.close();
    showWebView.value = true;
    services.sensorsLogService.click('推流至视频号');
  }

  /** WeChat sends nothing on before its own start is confirmed there. */
  async function askForStart(): Promise<void> {
    const tasks = await liveCommands.getTrtcRetweetList().catch(() => []);
    const isWaiting =
      Array.isArray(tasks) && tasks.some(({ task_state }) => WAITING_TASKS.includes(task_state));
    if (!isWaiting || !room.streamPushing) return;
    const isWanted = await isConfirmed({
      title: sideBarText('retweetReady'),
      message: sideBarText('retweetConfirm'),
      confirmText: sideBarText('retweetSettings'),
    });
    if (isWanted) ipc.openExternal(ipc.getServiceAddress('videoChannels'));
  }
  watch(
    () => room.streamPushing,
    (isPushing) => isPushing && void askForStart(),
  );

  onScopeDispose(
    services.quorvoTim.on('retweet_failed', ({ retweet_name }) => {
      notice?.close();
      errorTip.value = true;
      notice = toast.error(sideBarText('retweetFailed', { name: retweet_name ?? '' }), {
        button: t('l_attendanceShow'),
        onOptionClick: openWebView,
        onClose: () => (errorTip.value = false),
      });
    }),
  );

  return { url, showWebView, errorTip, openWebView };
}
