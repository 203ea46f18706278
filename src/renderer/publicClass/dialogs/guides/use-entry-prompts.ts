import { until } from '@vueuse/core';
import { ref, shallowRef } from 'vue';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { isConfirmed, type GuideStep } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { liveCommands, shopCommands } from '../../services/api';
import { useBeautyModule, usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { openDeviceTest } from '../devices/use-device-test';
import { readCustomNotice, WAYS_OUT, type CustomNotice } from './custom-notice';
import { stepsInRoom } from './guide-steps';
import { guideText } from './texts';

const CAMERA_SETTINGS = 'x-apple.systempreferences:com.apple.preference.security?Privacy_Camera';
const LATEST_GUIDE = 'connectOptimize';

/** Dialogs at the entry to a live: one after the other, and never over a running live. */
export function useEntryPrompts(leave: () => void) {
  const { ipc } = usePublicClass();
  const live = usePublicClassStore();
  const guide = shallowRef<GuideStep[]>();
  const notice = ref<CustomNotice>();
  /** A live that was paused or broke off: viewers wait, and the devices have been tested for it. */
  const started = LocalStore.getSingleData('hadStartLive') as { aliveId?: string } | undefined;
  const isAwaited = started?.aliveId === useRoomModule().roomInfo.alive_id;
  LocalStore.setData({ updateEvent: false });

  const tell = (title: string) => isConfirmed({ title, confirmText: t('l_know'), cancelText: '' });

  /** True: the teacher goes over to another client. */
  async function isSentElsewhere(): Promise<boolean> {
    // Without an answer this client is the right one, and everything else is still to be told.
    const answer = await shopCommands.getEmergencyUrl().catch(ipc.logFailure);
    const url = answer ? answer.url : undefined;
    if (!url) return false;
    const message = t('l_goToOldVersion');
    const isWanted = await isConfirmed({
      title: t('inform'),
      message,
      confirmText: t('l_downloadOldClient'),
    });
    if (isWanted) ipc.openExternal(url);
    return isWanted;
  }

  async function welcome(): Promise<void> {
    if (!LocalStore.getSingleData('showBecomeTeacher')) return;
    LocalStore.clearData('showBecomeTeacher');
    await tell(t('l_beTeacherAndBroadcast'));
  }

  async function askForCamera(): Promise<void> {
    if (!ipc.askCameraAccess()) return;
    const isWanted = await isConfirmed({
      title: guideText('cameraAccess'),
      message: guideText('cameraAccessHow'),
      confirmText: guideText('openSettings'),
    });
    if (isWanted) ipc.openExternal(CAMERA_SETTINGS);
  }

  async function run(): Promise<void> {
    await until(() => useBeautyModule().adviceFinished).toBe(true);
    if (await isSentElsewhere()) return;
    await welcome();
    await askForCamera();
    const seen = LocalStore.getData('liveroom_guide_index', 'liveroom_show_updateGuide');
    const isSeen = seen.liveroom_guide_index && seen.liveroom_show_updateGuide === LATEST_GUIDE;
    const steps = isSeen || live.inClass ? [] : stepsInRoom();
    if (steps.length) guide.value = steps;
    else await showNotice();
  }

  async function finishGuide(): Promise<void> {
    LocalStore.setData({
      liveroom_guide_index: 1,
      liveroom_show_updateGuide: LATEST_GUIDE,
      ...(live.isDaviv ? { liveroom_guide: true } : {}),
    });
    await endGuide();
  }

  /** The next dialogs open also when the guide broke off. */
  async function endGuide(): Promise<void> {
    guide.value = undefined;
    await showNotice();
  }

  async function showNotice(): Promise<void> {
    try {
      notice.value = readCustomNotice(await liveCommands.getCustomWindow());
    } catch (error) {
      ipc.consoleLog(error, 'warn');
    }
    if (!notice.value) testDevices();
  }

  /** The host of a round table comes on stage when it is over. */
  function testDevices(): void {
    if (live.inClass || isAwaited) useStatusBarModule().defaultDeviceTestEnd = true;
    else openDeviceTest();
  }

  /** A link leaves the notice open: its other buttons still count. */
  function answerNotice({ event, url }: Partial<CustomNotice['buttons'][number]> = {}): void {
    if (event === 'goBtnEvent') ipc.openExternal(url!);
    if (event && !WAYS_OUT.includes(event)) return;
    notice.value = undefined;
    if (event === 'goUpdate') LocalStore.setData({ updateEvent: true });
    if (event === 'goUpdate' || event === 'closeBtnEvent') leave();
    else testDevices();
  }

  void run().catch((error) => {
    ipc.consoleLog(error, 'warn');
    testDevices();
  });
  return { guide, finishGuide, endGuide, notice, answerNotice };
}
